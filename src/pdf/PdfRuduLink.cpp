#include <pdf/PdfRuduLink.h>

#include <algorithm>
#include <engine/Outline.h>
#include <pdf/PdfRuduDocument.h>
#include <pdf/RuduExtensions.h>

struct PdfRuduLink::Values : AnnotationValues {
    QUrl uri;
    std::weak_ptr<PdfRuduPage> targetPage; // pages know their links: holding it would keep both for ever
    std::optional<Point2D> targetPoint;
};

namespace {

// Null for what is no address of its own, and for files, which no document may open.
QUrl addressIn(const QString& text)
{
    const bool isBare = text.startsWith(u"www.", Qt::CaseInsensitive); // as people write them
    const QUrl address(isBare ? QStringLiteral("https://") + text : text);
    return address.isValid() && !address.isRelative() && !address.isLocalFile() ? address : QUrl();
}

} // namespace

std::shared_ptr<AnnotationValues> PdfRuduLink::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    const rudu::Action action = ruduAnnotation().action();
    values->uri = addressIn(action.uri());
    const auto document = ruduPage()->ruduDocument();
    const auto pages = document ? document->livePages() : std::vector<std::shared_ptr<PdfRuduPage>>();
    const rudu::Destination destination = action.destination();
    const auto pageNumber = std::size_t(std::max(0, destination.page().number()));
    if (pageNumber > 0 && pageNumber <= pages.size()) { // the file may have more pages than it says
        const auto& page = pages[pageNumber - 1];
        values->targetPage = page;
        if (destination.fit() == rudu::Destination::Fit::XYZ)
            values->targetPoint = RuduExtensions::cornerOf(destination, page->cropBounds());
    }
    return values;
}

bool PdfRuduLink::isValid() const
{
    return !uri().isEmpty() || targetPage();
}

QUrl PdfRuduLink::uri() const
{
    return values<Values>()->uri;
}

std::shared_ptr<IPdfPage> PdfRuduLink::targetPage() const
{
    const auto target = values<Values>()->targetPage.lock();
    const auto document = target ? target->ruduDocument() : nullptr;
    const auto pages = document ? document->livePages() : std::vector<std::shared_ptr<PdfRuduPage>>();
    return std::ranges::count(pages, target) ? target : nullptr;
}

std::optional<Point2D> PdfRuduLink::targetPoint() const
{
    return values<Values>()->targetPoint;
}
