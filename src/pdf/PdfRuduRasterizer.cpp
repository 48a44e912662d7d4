#include <pdf/PdfRuduRasterizer.h>

#include <engine/PDFRasterizer.h>
#include <framework/Guard.h>
#include <pdf/PdfRuduPage.h>

namespace {

// Rounds up to whole pixels, but ignores rounding errors.
int pixels(double length, double scale)
{
    constexpr double tolerance = 1e-6;
    Guard::isNotNegative(length, "bounds");
    return int(std::ceil(length * scale - tolerance));
}

ImageContent draw(const rudu::Page& page, const Rectangle2D& bounds, double scale, bool includeAnnotations,
    bool highlightForms, const std::stop_token& token)
{
    constexpr int components = 4;
    const int width = pixels(bounds.width(), scale);
    const int height = pixels(bounds.height(), scale);
    if (width < 1 || height < 1)
        return {};

    rudu::PDFRasterizer rasterizer;
    rasterizer.setThinLineAdjustment(true);
    rasterizer.setDrawAnnotations(includeAnnotations);
    rasterizer.setDrawFields(true);
    rasterizer.setHighlightFields(highlightForms);
    // Does not cache the display lists of low-resolution images of whole pages. The viewer requests such an image once
    // for each page, so these lists would replace those of the visible pages.
    constexpr int maxLowResolution = 256; // pixels
    rasterizer.setCaching(std::max(width, height) > maxLowResolution || !bounds.contains(page.cropBox()));
    const std::stop_callback cancel(token, [&] { rasterizer.setCancel(true); });

    const int stride = width * components;
    QByteArray data(qsizetype(stride) * height, '\xFF');
    const Matrix2D toPixels =
        Matrix2D::createTranslation({-bounds.minX(), -bounds.minY()}) * Matrix2D::createScale(scale);
    const bool isDone =
        rasterizer.rasterize(page, reinterpret_cast<uchar*>(data.data()), width, height, stride, toPixels, bounds);
    throwIfCancellationRequested(token);
    return isDone
        ? ImageContent{data, quint32(width), quint32(height), components, quint32(stride), rasterizer.drawnRevision()}
        : ImageContent();
}

} // namespace

Task<ImageContent> PdfRuduRasterizer::rasterize(std::shared_ptr<IPdfPage> page, Rectangle2D bounds, double scale,
    bool includeAnnotations, bool highlightForms, std::stop_token token)
{
    Guard::isInRange(bounds.intersectsWith(page->bounds()), "bounds",
        QStringLiteral("The requested dimensions do not intersect with the page bounds."));
    const auto ruduPage = std::dynamic_pointer_cast<PdfRuduPage>(page);
    Guard::isTrue(ruduPage != nullptr, QStringLiteral("The page is not one of the engine's."), "page");
    const auto slot = co_await _slots.wait(token);
    co_await toPool();
    co_return ruduPage->draw(
        [&] { return draw(ruduPage->ruduPage(), bounds, scale, includeAnnotations, highlightForms, token); });
}
