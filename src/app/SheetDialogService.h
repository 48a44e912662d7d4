#pragma once

#include <platform/DialogService.h>
#include <presentation/workspace/WorkspaceViewModel.h>

// Shows dialogs as sheets in the main window or, while there is no active workspace, as message boxes. Messages are
// delayed until the program has started, because some desktops place a message box behind the main window, which then
// seems to hang.
class SheetDialogService : public DialogService {
public:
    using Workspace = std::function<std::shared_ptr<WorkspaceViewModel>()>;

    explicit SheetDialogService(Workspace workspace, Task<> start = completedTask())
        : _workspace(std::move(workspace)), _start(std::move(start))
    {
    }

    using DialogService::send;
    Task<> send(QString title, QString message, QString dismissLabel) override;

protected:
    Task<int> show(QString title, QString message, std::vector<QString> labels, Enter enter) override;

private:
    const Workspace _workspace; // returns null before there is a workspace
    const Task<> _start;
};
