#pragma once

#include <context/ControllerBase.h>
#include <context/ITranslation.h>

// The tables of texts. They need no context.
class EnumerationTexts : public ITranslation {
public:
    QString get(ToolType type) const override;
    QString get(RotationDirection direction) const override;
    QString get(DocLayoutMode mode) const override;
    QString get(PageFitMode mode) const override;
    QString get(PageOverlayMode mode) const override;
    QString get(FavouritesToolBoxState state) const override;
    QString get(FavouritesToolBoxSide side) const override;
    QString get(DoubleTapAction action) const override;
};

class TranslationController : public ControllerBase, public EnumerationTexts {
public:
    using ControllerBase::ControllerBase;
};

// The same texts in markup, and the icons of tools: Translation.tool(ToolType.Pan). A value without a text has "".
class Translation : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static QString tool(ToolTypes::ToolType type);
    Q_INVOKABLE static QString toolIcon(ToolTypes::ToolType type);
    Q_INVOKABLE static QString layout(DocLayoutModes::DocLayoutMode mode);
    Q_INVOKABLE static QString fit(PageFitModes::PageFitMode mode);
};
