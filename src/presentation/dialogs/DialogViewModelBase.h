#pragma once

#include <framework/Commands.h>
#include <framework/ModalService.h>
#include <presentation/ViewType.h>

// The base of every dialog. Its first answer, cancellation or failure ends it and disables its commands; what comes
// later does nothing. Whoever waits for a cancelled dialog gets a CanceledError, which is no failure.
class DialogViewModelBase : public ViewModelBase, public IDialogOperation {
    Q_OBJECT
    QML_ANONYMOUS
    COMMAND(commandCancel, [this] { cancel(); }) // also what Escape does

public:
    Task<> task() const override { return _end.task(); }

protected:
    bool hasEnded() const { return task().isDone(); }
    void submit();
    virtual void cancel();
    void fail(const std::exception_ptr& failure);

private:
    void disableCommands();

    const TaskSource<> _end;
};
