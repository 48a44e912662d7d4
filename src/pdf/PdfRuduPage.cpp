#include <pdf/PdfRuduPage.h>

#include <engine/PDFDraw.h>
#include <framework/Guard.h>
#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduAnnotationBase.h>
#include <pdf/PdfRuduDocument.h>
#include <pdf/PdfRuduViewport.h>

PdfRuduPage::PdfRuduPage(std::weak_ptr<PdfRuduDocument> document, const rudu::Page& page)
    : _document(std::move(document)), _ruduPage(std::make_shared<const rudu::Page>(page))
{
    readLayout(page);
}

PdfRuduPage::PdfRuduPage(std::weak_ptr<PdfRuduDocument> document, quint32 pageNumber, const PdfRuduPage& similar)
    : _document(std::move(document)), _pageNumber(pageNumber), _layout(similar._layout.get())
{
}

void PdfRuduPage::read() const
{
    const auto document = _document.lock();
    if (_ruduPage.get() || !document)
        return;
    try {
        const EngineLock engine = document->lockEngine();
        if (_ruduPage.get())
            return;
        const rudu::Page page = engine->page(int(pageNumber()));
        readLayout(page);
        _ruduPage.set(std::make_shared<const rudu::Page>(page));
    } catch (const ObjectDisposedError&) {
        return; // the document was closed
    } catch (const ArgumentOutOfRangeError&) {
        return; // a damaged document may have fewer pages than its page count
    }
}

void PdfRuduPage::readLayout(const rudu::Page& page) const
{
    _layout.set(std::make_shared<const Layout>(
        Layout{page.rotation(), page.mediaBox(), page.cropBox(), page.userUnit(), page.defaultMatrix(true)}));
    _hasAnnotations = page.annotCount() > 0;
}

std::shared_ptr<const PdfRuduPage::Layout> PdfRuduPage::layout() const
{
    if (!isOnUiThread())
        read();
    return _layout.get();
}

bool PdfRuduPage::isSimilar(const PdfRuduPage& other) const
{
    return *layout() == *other.layout() && hasAnnotations() == other.hasAnnotations();
}

rudu::Page PdfRuduPage::ruduPage() const
{
    read();
    const auto page = _ruduPage.get();
    Guard::isNotDisposed(!page, "PdfRuduPage");
    return *page;
}

quint64 PdfRuduPage::revision() const
{
    const auto page = _ruduPage.get();
    return page ? page->obj().document()->revision() : 0;
}

std::shared_ptr<IPdfDocument> PdfRuduPage::document() const
{
    return _document.lock();
}

PaperSize PdfRuduPage::paperSize() const
{
    const Rectangle2D box = bounds();
    return {box.width(), box.height()};
}

bool PdfRuduPage::hasAnnotations() const
{
    if (!isOnUiThread())
        read();
    return _hasAnnotations;
}

void PdfRuduPage::rotate(PageRotation rotation, RotationDirection direction, DocumentChanges& changes)
{
    setRotation(::rotate(ruduPage().rotation(), rotation, direction), changes);
}

void PdfRuduPage::setRotation(PageRotation absoluteRotation, DocumentChanges& changes)
{
    rudu::Page page = ruduPage();
    page.setRotation(absoluteRotation);
    readLayout(page);
    if (const auto known = _annotations.get())
        for (const AnnotationPtr& annotation : *known)
            if (annotation->type() == PdfAnnotationType::Note)
                annotation->refreshAnnotationWrapper();
    changes.layout(shared_from_this());
}

Task<QByteArray> PdfRuduPage::renderThumbnail(
    quint32 width, quint32 height, bool includeAnnotations, bool invertColor, std::stop_token token)
{
    Guard::isPositive(width, "width");
    Guard::isPositive(height, "height");
    const auto self = shared_from_this();
    co_await toPool();
    co_return draw([&] {
        rudu::PDFDraw renderer;
        renderer.setDrawAnnotations(includeAnnotations);
        renderer.setInverted(invertColor);
        const std::stop_callback cancel(token, [&] { renderer.setCancel(true); });
        const QByteArray image = renderer.toPng(ruduPage(), int(width), int(height));
        throwIfCancellationRequested(token);
        return image;
    });
}

bool PdfRuduPage::isDeletedOrClosed() const
{
    const auto document = _document.lock();
    return _isReleased || !document || document->isDisposed();
}

void PdfRuduPage::release()
{
    _isReleased = true;
    using Released = std::vector<std::weak_ptr<PdfRuduAnnotationBase>>;
    if (const auto known = _annotations.get())
        _releasedAnnotations.set(std::make_shared<const Released>(known->begin(), known->end()));
    for (const AnnotationPtr& annotation : releasedAnnotations())
        annotation->setObjectState(PdfObjectState::Detached);
    _annotations.set(nullptr);
    _viewports.set(nullptr);
}

void PdfRuduPage::restore()
{
    _isReleased = false;
    for (const AnnotationPtr& annotation : releasedAnnotations())
        annotation->setObjectState(PdfObjectState::Attached);
}

PdfRuduPage::Annotations PdfRuduPage::releasedAnnotations() const
{
    Annotations annotations;
    if (const auto released = _releasedAnnotations.get())
        for (const auto& weakAnnotation : *released)
            if (auto annotation = weakAnnotation.lock())
                annotations.push_back(std::move(annotation));
    return annotations;
}
