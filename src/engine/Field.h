#pragma once

#include <engine/Annot.h>

namespace rudu {

enum class FieldType { None, PushButton, CheckBox, RadioButton, Text, Choice, Signature };
enum class FieldFlag { ReadOnly, Multiline, Password, NoSpellCheck, MultiSelect };

// How a field's own text is drawn.
struct DefaultAppearance {
    Color fill;
    Color stroke;
    double lineWidth = 1;
    double characterSpacing = 0;
    QByteArray font;
    double fontSize = 0; // 0: as large as fits
};

// A form field, seen from one of its widgets. What the widget does not say comes from the fields above it.
class Field {
public:
    Field() = default;
    explicit Field(Obj widget) : _widget(std::move(widget)) { }

    bool isValid() const { return type() != FieldType::None; }
    FieldType type() const;
    QString name() const; // with the names above it: "address.street"
    Annot widget() const { return Annot(_widget); }

    QString text() const; // of a choice: the option's text
    void setText(const QString& text);
    bool isOn() const; // this check box, this one of the radio buttons
    void setOn(bool isOn);

    bool has(FieldFlag flag) const;
    int maxLength() const; // -1 without a limit
    CharacterAlignment alignment() const;
    std::vector<QString> options() const;
    std::optional<DefaultAppearance> defaultAppearance() const;

    // Draws the field anew from its value.
    void refreshAppearance();
    void eraseAppearance();

private:
    Obj _widget;
};

} // namespace rudu
