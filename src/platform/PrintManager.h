#pragma once

#include <platform/DialogService.h>
#include <services/IPrintManager.h>

// The printers and their paper, and the printing itself.
class PrintManager : public IPrintManager {
public:
    using IsOpen = std::function<bool(const QString& path)>;

    // What the program has open is not printed over.
    explicit PrintManager(
        IsOpen isOpen = [](const QString&) { return false; },
        std::shared_ptr<IDialogService> dialogs = std::make_shared<DialogService>())
        : _isOpen(std::move(isOpen)), _dialogs(std::move(dialogs))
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
};
