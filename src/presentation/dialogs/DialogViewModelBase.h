#pragma once

#include <framework/Commands.h>
#include <framework/ModalService.h>
#include <presentation/ViewType.h>

// Base of all dialogs. The first call to `submit`, `cancel` or `fail` ends the dialog and disables its commands; later
// calls have no effect. After `cancel`, awaiting `task` throws a CanceledError, which is not an error to report.
class DialogViewModelBase : public ViewModelBase, public IDialogOperation {
    Q_OBJECT
    QML_ANONYMOUS
    COMMAND(commandCancel, [this] { cancel(); }) // also executed when the user presses Escape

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
