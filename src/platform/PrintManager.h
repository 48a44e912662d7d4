#pragma once

#include <framework/Hold.h>
#include <platform/DialogService.h>
#include <services/IPrintManager.h>

// Lists the printers and their paper sizes, and prints documents.
class PrintManager : public IPrintManager {
public:
    using IsOpen = std::function<bool(const QString& path)>;
    using ShowWork = std::function<Hold()>;

    // `isOpen` prevents printing to a file that is open in the program. `showWork` tells the user that pages are being
    // printed, until its result is destroyed.
    explicit PrintManager(
        IsOpen isOpen = [](const QString&) { return false; },
        std::shared_ptr<IDialogService> dialogs = std::make_shared<DialogService>(),
        ShowWork showWork = [] { return Hold(); })
        : _isOpen(std::move(isOpen)), _dialogs(std::move(dialogs)), _showWork(std::move(showWork))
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
    const ShowWork _showWork;
};
