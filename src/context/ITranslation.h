#pragma once

#include <context/settings/ISettings.h>
#include <context/tools/ToolType.h>
#include <geometry/Orientations.h>

// The texts by which menus and controls call the values of enumerations.
class ITranslation {
public:
    virtual ~ITranslation() = default;

    virtual QString get(ToolType type) const = 0;
    virtual QString get(RotationDirection direction) const = 0;
    virtual QString get(DocLayoutMode mode) const = 0;
    virtual QString get(PageFitMode mode) const = 0;
    virtual QString get(PageOverlayMode mode) const = 0;
    virtual QString get(FavouritesToolBoxState state) const = 0;
    virtual QString get(FavouritesToolBoxSide side) const = 0;
    virtual QString get(DoubleTapAction action) const = 0;
};
