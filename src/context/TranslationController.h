#pragma once

#include <context/ControllerBase.h>
#include <context/ITranslation.h>

// Looks up the texts in static tables. Does not need an `IAppContext`.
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

// Provides display texts and tool icons to QML, for example `Translation.tool(ToolType.Pan)`. Returns an empty string
// for values without a text.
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
