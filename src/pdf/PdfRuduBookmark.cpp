#include <pdf/PdfRuduBookmark.h>

#include <algorithm>
#include <framework/Collections.h>
#include <pdf/PdfRuduDocument.h>
#include <pdf/PdfRuduPage.h>
#include <pdf/RuduExtensions.h>

namespace {

PageFitMode fitModeOf(rudu::Destination::Fit fit)
{
    switch (fit) {
    case rudu::Destination::Fit::XYZ:
        return PageFitMode::Zoom;
    case rudu::Destination::Fit::FitH:
    case rudu::Destination::Fit::FitBH:
        return PageFitMode::FitWidth;
    case rudu::Destination::Fit::FitV:
    case rudu::Destination::Fit::FitBV:
        return PageFitMode::FitHeight;
    default:
        return PageFitMode::FitPage;
    }
}

} // namespace

PdfRuduBookmark::Values PdfRuduBookmark::read(
    const rudu::Bookmark& bookmark, int index, std::shared_ptr<IPdfBookmark> parent, const PdfRuduDocument& document)
{
    const rudu::Destination destination = bookmark.action().destination();
    if (!destination.isValid() && !bookmark.hasChildren())
        return nullptr;
    const auto values = std::make_shared<DataBookmark>();
    values->setParent(std::move(parent));
    values->setIndex(index);
    values->setTitle(bookmark.title());
    if (!destination.isValid())
        return values;
    const auto page = document.livePage(quint32(destination.page().number()));
    values->setTargetPage(page);
    values->setFitMode(fitModeOf(destination.fit()));
    if (isAny(values->fitMode(), {PageFitMode::Zoom, PageFitMode::FitWidth}))
        values->setOffset(RuduExtensions::topLeftOf(destination, *page));
    if (values->fitMode() == PageFitMode::Zoom)
        values->setScale(std::max(0.0, destination.obj().at(4).asNumber().value_or(0)));
    return values;
}

void PdfRuduBookmark::setIndex(int index)
{
    auto values = std::make_shared<DataBookmark>(*_values.get());
    values->setIndex(index);
    _values.set(std::move(values));
}

void PdfRuduBookmark::update(const DataBookmark& data)
{
    const auto page = std::dynamic_pointer_cast<PdfRuduPage>(data.targetPage());
    Guard::isTrue(page || !data.targetPage(), QStringLiteral("A bookmark leads to a page of its document."), "data");
    rudu::Bookmark bookmark = ruduBookmark();
    bookmark.setTitle(data.title());
    // Keeps the action of an entry without a target page, because it may be one that this program does not support,
    // such as a web link.
    if (page || targetPage())
        bookmark.setTargetPage(page ? page->ruduPage() : rudu::Page());
    auto values = std::make_shared<DataBookmark>(*_values.get());
    values->setTitle(data.title());
    values->setTargetPage(page);
    _values.set(std::move(values));
}
