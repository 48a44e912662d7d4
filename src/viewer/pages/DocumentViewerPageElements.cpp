#include <viewer/pages/DocumentViewerPage.h>

#include <drawing/Conversions.h>
#include <viewer/pages/PageItem.h>

// Functions of `DocumentViewerPage` that place items, such as controls of form fields, over the page.

void DocumentViewerPage::attach(QQuickItem& element, const Point2D& place)
{
    element.setPosition(toQt(place));
    element.setParentItem(_container.get());
    _elements.emplace_back(&element);
}

void DocumentViewerPage::detach(QQuickItem& element)
{
    element.setParentItem(nullptr);
    std::erase(_elements, &element);
}

Matrix2D DocumentViewerPage::place(QQuickItem& element, const Rectangle2D& pageBounds, const Matrix2D& transform)
{
    // Makes the item slightly too large, because its lines look finer when it is scaled down than when it is enlarged.
    const double scale = _scale + 0.5;
    const auto rotation = _page->rotation();
    const bool isSideways = rotation == PageRotation::Clockwise90 || rotation == PageRotation::Clockwise270;
    const double stretchX = transform.scaleX();
    const double stretchY = transform.scaleY();

    const Dimensions covered = Dimensions(pageBounds.width() * stretchX, pageBounds.height() * stretchY) * scale;
    const Dimensions size = isSideways ? covered.rotated() : covered;
    const Matrix2D placement = Matrix2D::createTranslation(size.asVector() * -0.5)
        * Matrix2D::createScale(1 / scale, -1 / scale)
        * Matrix2D::createRotation(Angle::fromDegrees(static_cast<double>(rotation)))
        * Matrix2D::createScale(1 / stretchX, 1 / stretchY) * Matrix2D::createTranslation(pageBounds.center())
        * transform;
    element.setSize({size.width(), size.height()});
    addOverlay(element, placement);
    return placement * layoutMatrix();
}

void DocumentViewerPage::placeRotated(QQuickItem& element, const Rectangle2D& region, Angle regionRotation)
{
    const auto [size, toPage] = decomposePageRegion(region, regionRotation);
    element.setSize({size.width(), size.height()});
    addOverlay(element, toPage);
}

void DocumentViewerPage::addOverlay(QQuickItem& element, const Matrix2D& toPage)
{
    std::erase_if(
        _placedElements, [&](const PlacedElement& placed) { return !placed.item || placed.item == &element; });
    element.setZ(1); // above the pages
    _placedElements.emplace_back(&element, toPage);
    updateOverlays();
}

void DocumentViewerPage::updateOverlays() const
{
    if (!_canvas)
        return; // the page has not been near the view yet
    for (const PlacedElement& element : _placedElements)
        if (element.item)
            _canvas->place(*element.item, element.toPage * layoutMatrix());
}

void DocumentViewerPage::unplace(QQuickItem& element)
{
    std::erase_if(_placedElements, [&](const PlacedElement& placed) { return placed.item == &element; });
    if (auto* const canvas = qobject_cast<ViewerCanvas*>(element.parentItem()))
        canvas->remove(element);
}

Matrix2D DocumentViewerPage::computePageMatrix(
    const Matrix2D& itemMatrix, const std::optional<Matrix2D>& placement) const
{
    const Matrix2D toPage =
        placement ? *placement * layoutMatrix().inverse() : Matrix2D::createFlipY(cropBounds().center());
    return toPage.inverse() * itemMatrix * toPage;
}

std::pair<Dimensions, Matrix2D> DocumentViewerPage::decomposePageRegion(const Rectangle2D& region, Angle regionRotation)
{
    const Rectangle2D upright = region.transform(Matrix2D::createRotation(-regionRotation, region.center())).bounds();
    const Matrix2D toPage = Matrix2D::createFlipY({0, upright.height() / 2})
        * Matrix2D::createTranslation(-upright.relativeCenter()) * Matrix2D::createRotation(regionRotation)
        * Matrix2D::createTranslation(region.center());
    return {{upright.width(), upright.height()}, toPage};
}
