#pragma once

#include <QPointer>
#include <services/IPrintManager.h>

class QDialog;

// The print dialog with its preview, and the printing itself.
class PrintManager : public IPrintManager {
public:
    Task<> print(PrintJob job) override;

private:
    QPointer<QDialog> _shown;
};
