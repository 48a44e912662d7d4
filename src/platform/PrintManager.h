#pragma once

#include <framework/ScopedRelease.h>
#include <platform/DialogService.h>
#include <services/IPrintManager.h>

// Lists the printers and their paper sizes, and prints documents.
class PrintManager : public IPrintManager {
public:
    using IsOpen = std::function<bool(const QString& path)>;
    using ShowProgress = std::function<ScopedRelease()>;

    // `isOpen` prevents printing to a file that is open in the program. `showProgress` shows that pages are being
    // printed, until its result is destroyed.
    explicit PrintManager(
        IsOpen isOpen = [](const QString&) { return false; },
        std::shared_ptr<IDialogService> dialogs = std::make_shared<DialogService>(),
        ShowProgress showProgress = [] { return ScopedRelease(); })
        : _isOpen(std::move(isOpen)), _dialogs(std::move(dialogs)), _showProgress(std::move(showProgress))
    {
    }

    Task<> print(PrintJob job) override;
    // Whether pages are being sent to a printer or written to a file.
    static bool isPrinting();

protected:
    // Shows the print dialog, which replaces that of an earlier job.
    virtual Task<> ask(std::shared_ptr<IPrintTask> task) = 0;

private:
    const IsOpen _isOpen;
    const std::shared_ptr<IDialogService> _dialogs;
    const ShowProgress _showProgress;
};
