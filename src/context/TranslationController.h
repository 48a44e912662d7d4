#pragma once

#include <context/ControllerBase.h>
#include <context/ITranslation.h>

class TranslationController : public ControllerBase, public ITranslation {
public:
    using ControllerBase::ControllerBase;

    QString get(ToolType type) const override;
    QString get(RotationDirection direction) const override;
    QString get(DocLayoutMode mode) const override;
    QString get(PageFitMode mode) const override;
    QString get(PageOverlayMode mode) const override;
    QString get(FavouritesToolBoxState state) const override;
    QString get(FavouritesToolBoxSide side) const override;
    QString get(DoubleTapAction action) const override;
};
