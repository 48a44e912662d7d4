#pragma once

#include <QPointer>
#include <services/IPrintManager.h>

class QDialog;

// The print dialog with its preview, and the printing itself.
class PrintManager : public IPrintManager {
public:
    using IsOpen = std::function<bool(const QString& path)>;

    // What the program has open is not printed over.
    explicit PrintManager(IsOpen isOpen = [](const QString&) { return false; }) : _isOpen(std::move(isOpen)) { }

    Task<> print(PrintJob job) override;
    static bool isPrinting(); // pages are on their way to a printer or a file

private:
    const IsOpen _isOpen;
    QPointer<QDialog> _shown;
};
