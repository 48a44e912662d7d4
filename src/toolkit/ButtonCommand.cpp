#include <toolkit/ButtonCommand.h>

void ButtonCommand::setCommand(ICommand* command)
{
    if (_command == command)
        return;
    if (_command)
        disconnect(_command, nullptr, this, nullptr);
    _command = command;
    if (command)
        connect(command, &ICommand::canExecuteChanged, this, &ButtonCommand::canExecuteChanged);
    Q_EMIT commandChanged();
    Q_EMIT canExecuteChanged();
}

void ButtonCommand::setParameter(const QVariant& parameter)
{
    if (_parameter == parameter)
        return;
    _parameter = parameter;
    Q_EMIT parameterChanged();
    Q_EMIT canExecuteChanged();
}

void ButtonCommand::execute()
{
    if (_command)
        _command->execute(_parameter);
}
