#pragma once

#include <engine/Page.h>

namespace rudu {

enum class FieldType { None, PushButton, CheckBox, RadioButton, Text, Choice, Signature };
constexpr bool isSwitch(FieldType type) // is on or off
{
    return type == FieldType::CheckBox || type == FieldType::RadioButton;
}
enum class FieldFlag { ReadOnly, Multiline, Password, NoSpellCheck, Combo, OwnText, MultiSelect, Comb };

// A form field, seen from one of its widgets. What the widget does not say comes from the fields above it.
class Field {
public:
    Field() = default;
    explicit Field(Obj widget) : _widget(std::move(widget)) { }

    bool isValid() const { return type() != FieldType::None; }
    FieldType type() const;
    QString name() const; // with the names above it: "address.street"
    QString description() const; // for people
    Annot widget() const { return Annot(_widget); }
    // From each of its widgets: what changes here changes there. With their pages.
    std::vector<std::pair<Field, Page>> everywhere() const;

    QString text() const; // of a choice the option's text, of a button the name of its state: "Off" or another
    void setText(const QString& text);
    std::vector<QString> selected() const; // the texts of all selected options
    void setSelected(std::vector<QString> texts); // a text of the user's own, too, where the field takes one
    // As the file stores them, which for a choice may be other texts than it shows. Only a choice has several.
    std::vector<QString> values() const;
    void setValues(std::vector<QString> values);
    bool isOn() const; // this check box, this one of the radio buttons
    void setOn(bool isOn);
    QString choice() const; // that this one of the radio buttons stands for
    bool isSigned() const; // by a digital signature

    bool has(FieldFlag flag) const;
    int maxLength() const; // -1 without a limit
    CharacterAlignment alignment() const;
    std::vector<QString> options() const;

    // Draws the field anew from its value.
    void refreshAppearance();

private:
    Obj _widget;
};

} // namespace rudu
