#pragma once

#include <framework/Hold.h>
#include <platform/DialogService.h>
#include <services/IPrintManager.h>

// The printers and their paper, and the printing itself.
class PrintManager : public IPrintManager {
public:
    using IsOpen = std::function<bool(const QString& path)>;
    using ShowWork = std::function<Hold()>;

    // What the program has open is not printed over. The user sees how long pages are on their way.
    explicit PrintManager(
        IsOpen isOpen = [](const QString&) { return false; },
        std::shared_ptr<IDialogService> dialogs = std::make_shared<DialogService>(),
        ShowWork showWork = [] { return Hold(); })
        : _isOpen(std::move(isOpen)), _dialogs(std::move(dialogs)), _showWork(std::move(showWork))
    {
    }

    Task<> print(PrintJob job) override;
    static bool isPrinting(); // pages are on their way to a printer or a file

protected:
    // Asks the user how, in place of any earlier question.
    virtual Task<> ask(std::shared_ptr<IPrintTask> task) = 0;

private:
    const IsOpen _isOpen;
    const std::shared_ptr<IDialogService> _dialogs;
    const ShowWork _showWork;
};
