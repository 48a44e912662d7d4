#pragma once

#include <context/documents/IDocumentCommand.h>
#include <document/IPdfPage.h>

// What a user fills into the fields of a form.

template <class Field, class Value> class UpdateFieldCommand : public IDocumentCommand {
public:
    UpdateFieldCommand(std::shared_ptr<Field> field, Value oldValue, Value newValue)
        : _field(std::move(field)), _oldValue(std::move(oldValue)), _newValue(std::move(newValue))
    {
    }

    void apply(ICommandDelegate& document) override { update(document, _newValue); }
    void applyInverse(ICommandDelegate& document) override { update(document, _oldValue); }

private:
    void update(ICommandDelegate& document, const Value& value) const { document.getPdf()->update(_field, value); }

    std::shared_ptr<Field> _field;
    Value _oldValue;
    Value _newValue;
};

class CommandUpdateTextBox : public UpdateFieldCommand<IPdfWidgetTextBox, QString> {
public:
    CommandUpdateTextBox(const std::shared_ptr<IPdfWidgetTextBox>& textBox, QString newValue)
        : UpdateFieldCommand(textBox, textBox->text(), std::move(newValue))
    {
    }
};

class CommandUpdateComboBox : public UpdateFieldCommand<IPdfWidgetComboBox, std::vector<QString>> {
public:
    CommandUpdateComboBox(const std::shared_ptr<IPdfWidgetComboBox>& comboBox, std::vector<QString> selected)
        : UpdateFieldCommand(comboBox, comboBox->selected(), std::move(selected))
    {
    }
};

class CommandUpdateCheckBox : public UpdateFieldCommand<IPdfWidgetCheckBox, bool> {
public:
    CommandUpdateCheckBox(const std::shared_ptr<IPdfWidgetCheckBox>& checkBox, bool isChecked)
        : UpdateFieldCommand(checkBox, !isChecked, isChecked)
    {
    }
};

// Selecting one button clears the others of its group: undo selects the earlier one again.
class CommandUpdateRadioButton : public IDocumentCommand {
public:
    CommandUpdateRadioButton(std::shared_ptr<IPdfWidgetRadioButton> radioButton, bool isSelected)
        : _radioButton(std::move(radioButton)), _isSelected(isSelected)
    {
    }

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override;

private:
    static void update(
        ICommandDelegate& document, const std::shared_ptr<IPdfWidgetRadioButton>& radioButton, bool isSelected);
    std::vector<std::shared_ptr<IPdfWidgetRadioButton>> findSelected(IPdfDocument& pdf) const;

    std::shared_ptr<IPdfWidgetRadioButton> _radioButton;
    bool _isSelected;
    std::shared_ptr<IPdfWidgetRadioButton> _earlier; // null when none of the group was selected
};
