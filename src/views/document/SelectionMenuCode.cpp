#include <views/document/SelectionMenuCode.h>

#include <algorithm>
#include <cmath>

namespace {

constexpr double gap = 8;

// Returns the x or y coordinate nearest to `place` at which an item of this size is inside a view with the size `room`.
// If the item is larger than the view, returns the left or upper edge. Rounds to whole pixels, because text would be
// blurred otherwise, and thin lines would vanish.
double within(double place, double size, double room)
{
    return std::round(std::max(std::min(place, room - size - gap), gap));
}

QRectF centeredOver(const QRectF& selection, const QSizeF& view, const QSizeF& size, double y)
{
    return {{within(selection.center().x() - size.width() / 2, size.width(), view.width()), std::round(y)}, size};
}

// If an item at `place` overlaps the covered area, returns a position to the left or right of that area. Prefers the
// nearer side, and returns `place` if neither side has enough room.
QRectF besideCovered(const QRectF& place, const QSizeF& view, const QRectF& covered)
{
    if (!place.intersects(covered))
        return place;
    const QRectF left = place.translated(covered.left() - gap - place.right(), 0);
    const QRectF right = place.translated(covered.right() + gap - place.left(), 0);
    const bool isNearLeft = place.right() - covered.left() <= covered.right() - place.left();
    for (const QRectF& side : {isNearLeft ? left : right, isNearLeft ? right : left})
        if (side.left() >= gap && side.right() + gap <= view.width())
            return side;
    return place;
}

QRectF placePanelsFreely(const QRectF& selection, const QSizeF& view, const QRectF& bar, const QSizeF& panels)
{
    const QRectF occupied = selection.united(bar);
    if (const double below = occupied.bottom() + gap; below + panels.height() + gap <= view.height())
        return centeredOver(selection, view, panels, below);
    if (const double above = occupied.top() - gap - panels.height(); above >= gap)
        return centeredOver(selection, view, panels, above);
    const double right = occupied.right() + gap;
    const double x = right + panels.width() + gap <= view.width() ? right : occupied.left() - gap - panels.width();
    const QRectF beside{{within(x, panels.width(), view.width()),
                            within(selection.center().y() - panels.height() / 2, panels.height(), view.height())},
        panels};
    if (!beside.intersects(bar))
        return beside;
    // Without free room, the panels cover the selection, but not the bar, which has the button that closes them.
    const bool hasMoreBelow = view.height() - bar.bottom() > bar.top();
    const double y = hasMoreBelow ? bar.bottom() + gap : bar.top() - gap - panels.height();
    return centeredOver(selection, view, panels, within(y, panels.height(), view.height()));
}

} // namespace

QRectF SelectionMenuCode::placeBar(
    const QRectF& selection, const QSizeF& view, const QSizeF& bar, const QRectF& covered)
{
    const double above = selection.top() - gap - bar.height();
    const double below = selection.bottom() + gap;
    const bool fitsBelow = below + bar.height() + gap <= view.height();
    constexpr QSizeF box(220, 60); // area at the lower edge in which the page number may appear
    const QRectF pageBox({(view.width() - box.width()) / 2, view.height() - box.height()}, box);
    const double y = above < gap && fitsBelow ? below : within(above, bar.height(), pageBox.top());
    QRectF place = besideCovered(besideCovered(centeredOver(selection, view, bar, y), view, pageBox), view, covered);
    if (place.intersects(pageBox))
        place.moveBottom(pageBox.top());
    return place;
}

QRectF SelectionMenuCode::placePanels(
    const QRectF& selection, const QSizeF& view, const QRectF& bar, const QSizeF& panels, const QRectF& covered)
{
    const QRectF place = placePanelsFreely(selection, view, bar, panels);
    const QRectF beside = besideCovered(place, view, covered);
    return beside.intersects(bar) ? place : beside;
}
