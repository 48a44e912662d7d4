#pragma once

#include <framework/Commands.h>

#include <QPointer>
#include <QQmlParserStatus>
#include <QQuickItem>

// Runs the command of its parent button, and reports whether the command can run. Also makes the Enter key click the
// button.
class CommandRunner : public QObject, public QQmlParserStatus {
    Q_OBJECT
    QML_ELEMENT
    Q_INTERFACES(QQmlParserStatus)
    Q_PROPERTY(QQuickItem* button READ button CONSTANT)
    Q_PROPERTY(ICommand* command MEMBER _command WRITE setCommand NOTIFY changed)
    Q_PROPERTY(QVariant parameter MEMBER _parameter NOTIFY changed)
    Q_PROPERTY(bool canExecute READ canExecute NOTIFY changed)

public:
    QQuickItem* button() const { return qobject_cast<QQuickItem*>(parent()); }
    void setCommand(ICommand* command);
    bool canExecute() const { return !_command || _command->canExecute(_parameter); }

    Q_INVOKABLE void execute();

    Q_SIGNAL void changed();

protected:
    void classBegin() override { }
    void componentComplete() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QPointer<ICommand> _command;
    QVariant _parameter;
};
