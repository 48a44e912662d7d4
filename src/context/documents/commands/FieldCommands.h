#pragma once

#include <context/documents/IDocumentCommand.h>
#include <document/IPdfPage.h>

// Commands that change the values of form fields.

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

// Switches a check box or radio button. Switching one on may switch off another one of its group, which undo then
// switches on again.
template <class Toggle> class CommandUpdateToggle : public IDocumentCommand {
public:
    CommandUpdateToggle(std::shared_ptr<Toggle> field, bool isOn) : _field(std::move(field)), _isOn(isOn) { }

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override;

private:
    std::vector<std::shared_ptr<Toggle>> findOn(IPdfDocument& pdf) const;

    std::shared_ptr<Toggle> _field;
    bool _isOn;
    std::shared_ptr<Toggle> _previouslyOn; // field of the group that was on before; null if there was none
};

using CommandUpdateCheckBox = CommandUpdateToggle<IPdfWidgetCheckBox>;
using CommandUpdateRadioButton = CommandUpdateToggle<IPdfWidgetRadioButton>;
