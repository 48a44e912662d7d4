#pragma once

#include <framework/Observable.h>
#include <framework/ViewModels.h>

#include <vector>

// The view model of an in-app dialog. Its task is done when the dialog has been answered or dismissed; the answer
// stands in its own properties.
class IDialogOperation : public virtual IViewModel {
public:
    virtual Task<> task() const = 0;
};

// One answer of a multiple-choice prompt. Options are told apart by identity: share them.
class DialogOption {
public:
    explicit DialogOption(QString label) : _label(std::move(label)) { }

    const QString& label() const { return _label; }

private:
    QString _label;
};

// Shows in-app dialogs one at a time, in the order in which they were asked for.
class IModalService {
public:
    virtual ~IModalService() = default;

    using Current = ObservableReadOnly<IModalService, std::shared_ptr<IDialogOperation>>;

    // The dialog to show now; null for none.
    virtual Current& current() = 0;

    // Done when the dialog is finished and out of the way; fails as the dialog's own task does.
    virtual Task<> enqueue(std::shared_ptr<IDialogOperation> operation) = 0;
};

class ModalService : public IModalService, public std::enable_shared_from_this<ModalService> {
public:
    Current& current() override { return _currentFace; }

    Task<> enqueue(std::shared_ptr<IDialogOperation> operation) override;
    // Shows the dialog at once, in front of the one shown so far, which comes back afterwards.
    Task<> push(std::shared_ptr<IDialogOperation> operation);

private:
    Task<> run(std::shared_ptr<IDialogOperation> operation, bool isInFront);
    void showFirst();

    std::vector<std::shared_ptr<IDialogOperation>> _operations;
    Observable<IModalService, std::shared_ptr<IDialogOperation>> _current{this};
    Current _currentFace{_current};
};
