#pragma once

#include <framework/Observable.h>
#include <framework/ViewModels.h>

#include <vector>

// View model of an in-app dialog. `task` finishes when the user has answered or closed the dialog. The answer is in the
// properties of the subclass.
class IDialogOperation : public virtual IViewModel {
public:
    virtual Task<> task() const = 0;
};

// Option in a multiple-choice dialog. Options are compared by identity, so share them instead of creating equal ones.
class DialogOption {
public:
    explicit DialogOption(QString label) : _label(std::move(label)) { }

    const QString& label() const { return _label; }

private:
    QString _label;
};

// Shows in-app dialogs one at a time, in the order of the calls.
class IModalService {
public:
    virtual ~IModalService() = default;

    using Current = ObservableReadOnly<IModalService, std::shared_ptr<IDialogOperation>>;

    // Dialog to show now; null if there is none.
    virtual Current& current() = 0;

    // Shows the dialog after all earlier ones, and waits until it is closed. Throws if `operation->task()` fails.
    virtual Task<> enqueue(std::shared_ptr<IDialogOperation> operation) = 0;
};

class ModalService : public IModalService, public std::enable_shared_from_this<ModalService> {
public:
    Current& current() override { return _readOnlyCurrent; }

    Task<> enqueue(std::shared_ptr<IDialogOperation> operation) override;
    // Shows the dialog immediately, in front of the current one, which is shown again afterwards.
    Task<> push(std::shared_ptr<IDialogOperation> operation);

private:
    Task<> run(std::shared_ptr<IDialogOperation> operation, bool isInFront);
    void showFirst();

    std::vector<std::shared_ptr<IDialogOperation>> _operations;
    Observable<IModalService, std::shared_ptr<IDialogOperation>> _current{this};
    Current _readOnlyCurrent{_current};
};
