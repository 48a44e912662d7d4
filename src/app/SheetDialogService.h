#pragma once

#include <platform/DialogService.h>
#include <presentation/workspace/WorkspaceViewModel.h>

// Asks on a sheet in the program's window. While that does not show the workspace, the desktop's boxes ask.
class SheetDialogService : public DialogService {
public:
    using Workspace = std::function<std::shared_ptr<WorkspaceViewModel>()>;

    explicit SheetDialogService(Workspace workspace) : _workspace(std::move(workspace)) { }

protected:
    Task<int> show(QString title, QString message, std::vector<QString> labels, int enterAnswer) override;

private:
    const Workspace _workspace; // null until there is one
};
