#include <toolkit/CommandRunner.h>

#include <QKeyEvent>

void CommandRunner::setCommand(ICommand* command)
{
    if (_command == command)
        return;
    if (_command)
        disconnect(_command, nullptr, this, nullptr);
    _command = command;
    if (command)
        connect(command, &ICommand::canExecuteChanged, this, &CommandRunner::changed);
    Q_EMIT changed();
}

void CommandRunner::execute()
{
    if (_command)
        _command->execute(_parameter);
}

void CommandRunner::componentComplete()
{
    if (button())
        button()->installEventFilter(this);
}

// Makes the Enter key click the button, because Qt only does so for the space bar. Ignores checkable controls and list
// rows (`NoFocus`), because the form or the list around them handles Enter.
bool CommandRunner::eventFilter(QObject* watched, QEvent* event)
{
    const auto isHandledByParent = [&] {
        return watched->property("checkable").toBool() || watched->property("focusPolicy").toInt() == Qt::NoFocus;
    };
    if (event->type() != QEvent::KeyPress || isHandledByParent())
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter)
        return false;
    event->accept();
    if (!key.isAutoRepeat())
        QMetaObject::invokeMethod(watched, "clicked");
    return true;
}
