#include <radial/protractor/RadialDialCode.h>

#include <drawing/Conversions.h>
#include <geometry/LocalNumbers.h>

RadialDialCode::~RadialDialCode()
{
    _stroke->findRulers = [](const QQuickItem&) { return std::vector<Line2D>(); };
}

void RadialDialCode::setViewer(DocumentViewer* viewer)
{
    _viewer = viewer;
    Q_EMIT viewerChanged();
    if (viewer)
        viewer->setGuide(_stroke);
}

void RadialDialCode::load()
{
    _stroke->findRulers = [this](const QQuickItem& item) { return findRulers(item); };
    _insetDrag.emplace(*_inset, *_desk);
    _dial.emplace(*_ring, *_container, toPortable(_container->boundingRect().center()));
    _insetTap.onTap = [this] { _protractor->deactivateProtractor(); };
    _ringTap.onTap = [this] { _protractor->isProtractorPrecise.set(!_protractor->isProtractorPrecise.value()); };
    PointerHub::listen(*_inset, _insetTap);
    PointerHub::listen(*_ring, _ringTap);

    const auto keep = [this](Subscription subscription) { _subscriptions.push_back(std::move(subscription)); };
    auto& bounds = _protractor->protractorBounds;
    keep(_insetDrag->dragDelta.subscribe([&](const DragGestureArgs& drag) {
        setIsFaded(true);
        bounds.set(bounds.value() + drag.delta());
    }));
    const auto endMove = [&](const DragGestureArgs&) {
        setIsFaded(false);
        bounds.set(shownBounds());
    };
    keep(_insetDrag->dragCompleted.subscribe(endMove));
    keep(_insetDrag->dragCanceled.subscribe([&, endMove](const DragGestureArgs& last) {
        if (last.isPalm())
            bounds.set(bounds.value() - (last.previous - last.start));
        endMove(last);
    }));
    keep(_dial->rotated.subscribe([this](const DialGestureArgs& gesture) { _protractor->rotateBy(gesture.delta); }));
    keep(_stroke->isDrawing.subscribe([this](bool isDrawing) { setIsFaded(isDrawing); }));

    const auto updateRotation = [this](const auto&...) { updateRotationVisual(); };
    keep(_protractor->isProtractorPrecise.changed.subscribe(updateRotation));
    keep(_protractor->protractorAngle.changed.subscribe(updateRotation));
    updateRotationVisual();
    keep(bounds.changed.subscribe([this](const auto&...) { updatePosition(); }));
    connect(_desk, &QQuickItem::widthChanged, this, &RadialDialCode::updatePosition);
    connect(_desk, &QQuickItem::heightChanged, this, &RadialDialCode::updatePosition);
    updatePosition();
    avoidMenu();
    bounds.set(shownBounds());
}

Rectangle2D RadialDialCode::shownBounds() const
{
    return toPortable(QRectF(place(), _container->size()));
}

// Positions the protractor so that its center stays within `_desk`, also after the window has become smaller. Centers
// the protractor if it has no position yet.
void RadialDialCode::updatePosition()
{
    const Rectangle2D desk = toPortable(_desk->boundingRect());
    const Rectangle2D bounds = _protractor->protractorBounds.value();
    const Point2D wanted = bounds.isEmpty() ? desk.center() : bounds.center();
    const Point2D center = Point2D::clamp(wanted, desk.bottomLeft(), desk.topRight());
    const Point2D corner = center - toPortable(_container->boundingRect().center());
    setPlace(QPointF(std::round(corner.x), std::round(corner.y)));
}

// If the radial menu covers the center of the protractor, moves the protractor to the widest free area next to the
// menu.
void RadialDialCode::avoidMenu()
{
    const QPointF half = _container->boundingRect().center();
    if (!_menu->contains(_menu->mapFromItem(_desk, place() + half)))
        return;
    const QRectF desk = _desk->boundingRect();
    const QRectF menu = _menu->mapRectToItem(_desk, _menu->boundingRect());
    const std::pair<double, QPointF> strips[] = {
        {menu.left() - desk.left(), {(desk.left() + menu.left()) / 2, desk.center().y()}},
        {desk.right() - menu.right(), {(menu.right() + desk.right()) / 2, desk.center().y()}},
        {menu.top() - desk.top(), {desk.center().x(), (desk.top() + menu.top()) / 2}},
        {desk.bottom() - menu.bottom(), {desk.center().x(), (menu.bottom() + desk.bottom()) / 2}},
    };
    setPlace((std::ranges::max(strips, {}, &std::pair<double, QPointF>::first).second - half).toPoint());
}

void RadialDialCode::updateRotationVisual()
{
    const bool isPrecise = _protractor->isProtractorPrecise.value();
    const double steps = isPrecise ? 10 : 1;
    const double exact = _protractor->protractorAngle.value().actual().degrees();
    setDegrees(std::round(exact * steps) / steps);
    const double smaller = exact <= 180 ? degrees() : 360 - degrees();
    setLabel(localNumber(smaller, isPrecise ? 1 : 0) + Angle::degreeSymbol);
}

std::vector<Line2D> RadialDialCode::findRulers(const QQuickItem& item) const
{
    constexpr double length = 1000;
    const QPointF center = _container->boundingRect().center();
    const auto ruler = [&](double degrees) {
        // The angle is negated, because it is counterclockwise, but the y axis of the screen points down.
        const Point2D offset = Angle::fromDegrees(-degrees).unitPoint() * length;
        return Line2D(toPortable(_container->mapToItem(&item, center)),
            toPortable(_container->mapToItem(&item, center + toQt(offset))));
    };
    return {ruler(0), ruler(degrees())};
}
