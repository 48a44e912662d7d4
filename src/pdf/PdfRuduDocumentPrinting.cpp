#include <pdf/PdfRuduDocument.h>

#include <engine/PDFRasterizer.h>
#include <framework/Guard.h>
#include <geometry/Polygon2D.h>
#include <pdf/PdfRuduPage.h>
#include <services/IPrintManager.h>

namespace {

// Returns the size of the rotated page in points.
Dimensions printedSize(const rudu::Page& page)
{
    const Rectangle2D upright = page.cropBox().transform(page.defaultMatrix(true)).bounds();
    return Dimensions(upright.width(), upright.height()) * page.userUnit();
}

QByteArray drawPrintedPage(const rudu::Page& page, const PrintPageRequest& request)
{
    const Rectangle2D box = page.cropBox();
    const Matrix2D upright = page.defaultMatrix(true);
    const Rectangle2D shown = box.transform(upright).bounds();
    rudu::PDFRasterizer rasterizer;
    rasterizer.setForPrinting(true);
    rasterizer.setDrawAnnotations(request.includeAnnotations);
    rasterizer.setDrawFields(true); // form fields are printed even without annotations
    const QRect& part = request.part;
    QByteArray pixels(qsizetype(part.width()) * part.height() * 4, '\xFF');
    rasterizer.rasterize(page, reinterpret_cast<uchar*>(pixels.data()), part.width(), part.height(), part.width() * 4,
        upright * Matrix2D::createScale(request.width / shown.width(), request.height / shown.height())
            * Matrix2D::createTranslation(-Point2D(part.x(), part.y())),
        box);
    for (qsizetype i = 0; i < pixels.size(); i += 4)
        std::swap(pixels[i], pixels[i + 2]); // converts BGRA to RGBA
    return pixels;
}

} // namespace

Task<> PdfRuduDocument::print(std::function<void()> printCompletedCallback, QString documentName)
{
    // Calls the callback when the job is completed or, if printing fails, when the last reference to `completion` is
    // released.
    const auto completion = std::make_shared<ScopedRelease>(std::move(printCompletedCallback));
    const auto self = shared_from_this();
    Guard::isValid(_printManager != nullptr, QStringLiteral("This document cannot be printed."));
    const auto pages = livePages();
    Guard::isNotDisposed(isDisposed(), "PdfRuduDocument");

    PrintJob job;
    job.title = title().isEmpty() ? documentName : title();
    job.name = documentName.isEmpty() ? title() : documentName;
    job.pageCount = quint32(pages.size());
    job.pageSize = [pages](quint32 number) { return printedSize(pages.at(number - 1)->ruduPage()); };
    job.drawPage = [pages](const PrintPageRequest& request) {
        return drawPrintedPage(pages.at(request.pageNumber - 1)->ruduPage(), request);
    };
    job.completed = [completion] { completion->release(); };
    co_await _printManager->print(std::move(job));
}
