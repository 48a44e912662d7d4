#include <document/DataTextReviews.h>

namespace {

constexpr double tolerance = 0.01;

// Whether the subtrahend covers the full height of the region. This excludes adjacent lines that slightly overlap the
// region, and smaller text inside it.
bool cuts(const UprightQuad& subtrahend, const UprightQuad& region)
{
    return subtrahend.matrix.equalTo(region.matrix, tolerance)
        && subtrahend.rectangle.intersectsWith(region.rectangle, tolerance)
        && region.rectangle.height() <= subtrahend.rectangle.intersect(region.rectangle).height() + tolerance;
}

void subtract(const UprightQuad& subtrahend, const TextQuad2D& region, std::vector<TextQuad2D>& remainder)
{
    const UprightQuad upright = region.normalize();
    if (!cuts(subtrahend, upright)) {
        remainder.push_back(region);
        return;
    }
    const Rectangle2D& cut = subtrahend.rectangle;
    const Rectangle2D& whole = upright.rectangle;
    if (cut.wrapsHorizontally(whole, tolerance))
        return;

    const Matrix2D toPage = subtrahend.matrix.inverse();
    if (cut.minX() > whole.minX() + tolerance)
        remainder.push_back(whole.withMaxX(cut.minX()).toQuadrilateral().transform(toPage));
    if (whole.maxX() > cut.maxX() + tolerance)
        remainder.push_back(whole.withMinX(cut.maxX()).toQuadrilateral().transform(toPage));
}

} // namespace

void DataTextReviewBase::subtractRegions(const std::vector<TextQuad2D>& subtrahends)
{
    for (const TextQuad2D& subtrahend : subtrahends) {
        std::vector<TextQuad2D> remainder;
        for (const TextQuad2D& region : _regions)
            subtract(subtrahend.normalize(), region, remainder);
        _regions = std::move(remainder);
    }
}

DataTextReviewBase::DataTextReviewBase(const std::shared_ptr<IPdfTextReview>& source, bool populateElements)
    : DataMarkupBase(source, populateElements), _regions(source->regions()), _style(source->style())
{
}
