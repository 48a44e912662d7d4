#pragma once

#include <context/INotification.h>
#include <platform/PrintManager.h>
#include <presentation/dialogs/PrintViewModel.h>
#include <presentation/workspace/WorkspaceViewModel.h>

// Shows the print dialog as a sheet in the main window.
class SheetPrintManager : public PrintManager {
public:
    using Workspace = std::function<std::shared_ptr<WorkspaceViewModel>()>;

    SheetPrintManager(IsOpen isOpen, std::shared_ptr<IDialogService> dialogs, Workspace workspace)
        : PrintManager(std::move(isOpen), std::move(dialogs),
              [workspace] {
                  return workspace()->presentation().context.notifications().showProgress(QStringLiteral("Printing"));
              }),
          _workspace(std::move(workspace))
    {
    }

protected:
    Task<> ask(std::shared_ptr<IPrintTask> task) override;

private:
    const Workspace _workspace;
    std::weak_ptr<PrintViewModel> _openDialog;
};
