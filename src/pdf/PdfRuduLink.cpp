#include <pdf/PdfRuduLink.h>

#include <engine/Outline.h>
#include <framework/Collections.h>
#include <pdf/PdfRuduDocument.h>
#include <pdf/RuduExtensions.h>

std::shared_ptr<AnnotationValues> PdfRuduLink::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    const rudu::Action action = ruduAnnotation().action();
    const QUrl uri(action.uri());
    if (uri.isValid() && !uri.isRelative() && !uri.isLocalFile())
        values->uri = uri;
    const auto document = ruduPage()->ruduDocument();
    using enum rudu::Destination::Fit;
    const rudu::Destination destination = action.destination();
    // Links in malformed files may lead to a page number that does not exist.
    if (const auto page = document ? document->findPage(destination.page().number()) : nullptr) {
        values->targetPage = page;
        if (isAny(destination.fit(), {XYZ, FitH, FitBH}))
            values->targetPoint = RuduExtensions::topLeftOf(destination, *page);
    }
    return values;
}

bool PdfRuduLink::isValid() const
{
    return !uri().isEmpty() || targetPage();
}

std::shared_ptr<IPdfPage> PdfRuduLink::targetPage() const
{
    const auto target = values<Values>()->targetPage.lock();
    const auto document = target ? target->ruduDocument() : nullptr;
    return document && document->findPage(int(target->pageNumber())) == target ? target : nullptr;
}
