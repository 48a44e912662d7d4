#pragma once

#include <framework/Observable.h>
#include <geometry/ColorComponents.h>
#include <presentation/pages/ColorOption.h>
#include <presentation/Selection.h>

#include <QVariantList>

// The color of new pages in a form: one of the given options, or a custom color.
class PaperColor : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to a view model.")
    SELECTION(ColorOption, option)
    OBSERVABLE(ColorComponents, customColor, 0xFF608B8B)
    Q_PROPERTY(QString customText READ customText WRITE setCustomText NOTIFY customTextChanged) // such as 608B8B
    Q_PROPERTY(QVariantList colors READ colors NOTIFY customTextChanged)
    Q_PROPERTY(bool isCustom READ isCustom NOTIFY isCustomChanged)

public:
    explicit PaperColor(std::vector<ColorOption> options);

    ColorComponents value() const { return isCustom() ? customColor.value() : option.value().color; }
    void set(ColorComponents color); // selects the custom color if no option has this color
    bool isCustom() const { return option.value().type == ColorOption::Type::CustomColor; }

    QString customText() const { return customColor.value().hexRgb(); }
    void setCustomText(const QString& text); // ignores an invalid text
    QVariantList colors() const;

    Q_SIGNAL void customTextChanged();
    Q_SIGNAL void isCustomChanged();

private:
    std::vector<Subscription> _changes;
};
