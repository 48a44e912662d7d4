#pragma once

#include <QPointer>
#include <services/IPrintManager.h>

class QDialog;

// The print dialog with its preview, and the printing itself.
class PrintManager : public IPrintManager {
public:
    Task<> print(PrintJob job) override;
    static bool isPrinting(); // pages are on their way to a printer or a file

private:
    QPointer<QDialog> _shown;
};
