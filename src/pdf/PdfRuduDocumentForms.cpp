#include <pdf/PdfRuduDocument.h>

#include <pdf/NotBuiltYet.h>

void PdfRuduDocument::update(const std::shared_ptr<IPdfWidgetTextBox>&, const QString&)
{
    notBuiltYet();
}

void PdfRuduDocument::update(const std::shared_ptr<IPdfWidgetComboBox>&, const QString&)
{
    notBuiltYet();
}

void PdfRuduDocument::update(const std::shared_ptr<IPdfWidgetCheckBox>&, bool)
{
    notBuiltYet();
}

void PdfRuduDocument::update(const std::shared_ptr<IPdfWidgetRadioButton>&, bool)
{
    notBuiltYet();
}
