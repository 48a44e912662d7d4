#pragma once

#include <context/settings/ISettings.h>
#include <context/tools/ToolType.h>
#include <geometry/Orientations.h>

// Returns the display texts of enumeration values, for menus and controls.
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
