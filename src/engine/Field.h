#pragma once

#include <engine/Page.h>

namespace rudu {

enum class FieldType { None, PushButton, CheckBox, RadioButton, Text, Choice, Signature };
constexpr bool isToggle(FieldType type) // has an on and an off state
{
    return type == FieldType::CheckBox || type == FieldType::RadioButton;
}
enum class FieldFlag { ReadOnly, Multiline, Password, NoSpellCheck, Combo, Editable, MultiSelect, Comb };

// A form field, accessed through one of its widgets. Missing entries are inherited from the parent fields.
class Field {
public:
    Field() = default;
    explicit Field(Obj widget) : _widget(std::move(widget)) { }

    bool isValid() const { return type() != FieldType::None; }
    FieldType type() const;
    QString name() const; // fully qualified: "address.street"
    QString description() const; // for display (/TU)
    Annot widget() const { return Annot(_widget); }
    // Returns all widgets that a change of this field's value affects, with their pages.
    std::vector<std::pair<Field, Page>> affectedWidgets() const;

    QString text() const; // display text of a choice; state name of a button, such as "Off"
    void setText(const QString& text);
    std::vector<QString> selected() const; // display texts of the selected options
    void setSelected(std::vector<QString> texts); // may contain custom text if the field is editable
    // The stored values. Those of a choice field may differ from the display texts, and only a choice field can have
    // several.
    std::vector<QString> values() const;
    void setValues(std::vector<QString> values);
    bool isOn() const; // whether this check box or radio button is selected
    void setOn(bool isOn);
    QString optionName() const; // the option that this radio button stands for
    bool isSigned() const; // has a digital signature

    bool has(FieldFlag flag) const;
    int maxLength() const; // -1 without a limit
    CharacterAlignment alignment() const;
    std::vector<QString> options() const;

    // Generates the appearance streams from the current value.
    void refreshAppearance();

private:
    Obj _widget;
};

} // namespace rudu
