#include <pdf/NotBuiltYet.h>
#include <pdf/PdfRuduPage.h>

std::shared_ptr<const IPdfTextElement> PdfRuduPage::extractText()
{
    notBuiltYet();
}
