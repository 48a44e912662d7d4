#include <pdf/PdfRuduPage.h>

#include <pdf/DocumentChanges.h>
#include <pdf/NotBuiltYet.h>
#include <pdf/PdfRuduAnnotationBase.h>
#include <pdf/PdfRuduDocument.h>
#include <pdf/PdfRuduViewport.h>

struct PdfRuduPage::Layout {
    PageRotation rotation;
    Rectangle2D bounds;
    Rectangle2D cropBounds;
    double resolution;
    Matrix2D defaultMatrix;
};

PdfRuduPage::PdfRuduPage(std::weak_ptr<PdfRuduDocument> document, rudu::Page page, quint32 pageNumber)
    : _document(std::move(document)), _ruduPage(std::move(page)), _pageNumber(pageNumber)
{
    readLayout();
    _hasAnnotations = _ruduPage.annotCount() > 0;
}

void PdfRuduPage::readLayout()
{
    _layout.set(std::make_shared<const Layout>(Layout{_ruduPage.rotation(), _ruduPage.mediaBox(), _ruduPage.cropBox(),
        _ruduPage.userUnit(), _ruduPage.defaultMatrix(true)}));
}

std::shared_ptr<IPdfDocument> PdfRuduPage::document() const
{
    return _document.lock();
}

PageRotation PdfRuduPage::rotation() const
{
    return _layout.get()->rotation;
}

PaperSize PdfRuduPage::paperSize() const
{
    const Rectangle2D box = bounds();
    return {box.width(), box.height()};
}

Rectangle2D PdfRuduPage::bounds() const
{
    return _layout.get()->bounds;
}

Rectangle2D PdfRuduPage::cropBounds() const
{
    return _layout.get()->cropBounds;
}

double PdfRuduPage::resolution() const
{
    return _layout.get()->resolution;
}

Matrix2D PdfRuduPage::defaultMatrix() const
{
    return _layout.get()->defaultMatrix;
}

bool PdfRuduPage::hasAnnotations() const
{
    return _hasAnnotations;
}

void PdfRuduPage::rotate(PageRotation rotation, RotationDirection direction, DocumentChanges& changes)
{
    setRotation(::rotate(this->rotation(), rotation, direction), changes);
}

void PdfRuduPage::setRotation(PageRotation absoluteRotation, DocumentChanges& changes)
{
    rudu::Page(_ruduPage).setRotation(absoluteRotation);
    readLayout();
    changes.layout(shared_from_this());
}

Task<QByteArray> PdfRuduPage::renderThumbnail(quint32, quint32, bool, bool, std::stop_token)
{
    notBuiltYet();
}

std::vector<std::shared_ptr<IPdfAnnotation>> PdfRuduPage::searchAnnotations(const AnnotationSearchQuery&)
{
    notBuiltYet();
}

std::vector<std::shared_ptr<IPdfViewport>> PdfRuduPage::searchViewports()
{
    notBuiltYet();
}

void PdfRuduPage::release()
{
    _annotations.set(nullptr);
    _viewports.set(nullptr);
}
