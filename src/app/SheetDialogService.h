#pragma once

#include <platform/DialogService.h>
#include <presentation/workspace/WorkspaceViewModel.h>

// Asks on a sheet in the program's window. While that does not show the workspace, the desktop's boxes ask. But what
// there is to tell before the end of the start waits for it: on some desktops, a box would lie behind the window, which
// does not react as long as it is there.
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
    Task<int> show(QString title, QString message, std::vector<QString> labels, int enterAnswer) override;

private:
    const Workspace _workspace; // null until there is one
    const Task<> _start;
};
