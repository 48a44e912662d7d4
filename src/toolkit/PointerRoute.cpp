#include <toolkit/PointerRoute.h>

#include <algorithm>
#include <drawing/Conversions.h>

namespace {

using Listeners = std::vector<std::weak_ptr<PointerListener>>;

// Destroyed items are removed automatically. Only for the UI thread.
QHash<const QObject*, Listeners>& listenersByItem()
{
    static QHash<const QObject*, Listeners> listeners;
    return listeners;
}

const Listeners& listenersOf(const QQuickItem& item)
{
    static const Listeners none;
    const auto entry = listenersByItem().constFind(&item);
    return entry == listenersByItem().cend() ? none : *entry;
}

// Whether a press outside of the pop-ups must reach Qt's pop-up layer, which covers the whole window while any pop-up
// is open. That is the case for modal pop-ups, and for those that such a press closes, but not for tool tips.
bool isAwaitingPress(const QQuickItem& popupLayer)
{
    return std::ranges::any_of(popupLayer.childItems(), [](const QQuickItem* item) {
        constexpr int closeOnPressOrRelease = 15; // all flags of Popup::closePolicy except CloseOnEscape
        const QObject* const popup = item->parent();
        return popup && item->isVisible() && !popup->inherits("QQuickToolTip")
            && (popup->property("modal").toBool() || popup->property("closePolicy").toInt() & closeOnPressOrRelease);
    });
}

bool isPressable(const QQuickItem& item)
{
    if (item.inherits("QQuickOverlay"))
        return isAwaitingPress(item);
    return item.acceptedMouseButtons() != Qt::NoButton || item.acceptTouchEvents();
}

bool isScrollable(const QQuickItem& item)
{
    const char* const scrolls = item.inherits("QQuickFlickable") ? "interactive" : "wheelEnabled";
    const auto isWheelHandler = [](const QObject* child) { return child->inherits("QQuickWheelHandler"); };
    return item.property(scrolls).toBool() || std::ranges::any_of(item.children(), isWheelHandler);
}

// Returns the topmost item at a point that has a listener or accepts presses. Children are above their parent, unless
// their z is negative.
QQuickItem* topmostItemAt(QQuickItem& item, const QPointF& scenePoint, const char* passing)
{
    if (!item.isVisible() || !item.isEnabled())
        return nullptr;
    if (passing && item.property(passing).toBool())
        return nullptr;
    const bool isInside = item.contains(item.mapFromScene(scenePoint));
    if (item.clip() && !isInside)
        return nullptr;

    const QList<QQuickItem*> children = item.childItems();
    std::vector<std::pair<double, qsizetype>> order;
    for (qsizetype i = 0; i < children.size(); ++i)
        order.emplace_back(children[i]->z(), i);
    std::ranges::sort(order, std::greater());

    const auto isTarget = [&] { return isInside && (!listenersOf(item).empty() || isPressable(item)); };
    bool wasChecked = false;
    for (const auto& [z, index] : order) {
        if (z < 0 && !std::exchange(wasChecked, true) && isTarget())
            return &item;
        if (QQuickItem* hit = topmostItemAt(*children[index], scenePoint, passing))
            return hit;
    }
    return !wasChecked && isTarget() ? &item : nullptr;
}

} // namespace

bool PointerRoute::add(QQuickItem& item, PointerListener& listener)
{
    const bool isFirst = !listenersByItem().contains(&item);
    if (isFirst)
        QObject::connect(&item, &QObject::destroyed, [](const QObject* gone) { listenersByItem().remove(gone); });
    Listeners& listeners = listenersByItem()[&item];
    std::erase_if(listeners, [](const auto& entry) { return entry.expired(); });
    listeners.push_back(listener.lifetime());
    return isFirst;
}

bool PointerRoute::sharesListenerWith(const PointerRoute& other) const
{
    return std::ranges::any_of(_listenerEntries, [&](const ListenerEntry& entry) {
        const auto listener = entry.listener.lock();
        const auto isSame = [&](const ListenerEntry& met) { return met.listener.lock() == listener; };
        return listener && std::ranges::any_of(other._listenerEntries, isSame);
    });
}

PointerRoute PointerRoute::find(const QQuickWindow& window, const Point2D& point, const char* passing)
{
    PointerRoute route;
    QQuickItem* const top = topmostItemAt(*window.contentItem(), toQt(point), passing);
    route._top = top;
    route._isStockControl = top && listenersOf(*top).empty();
    for (QQuickItem* item = top; item; item = item->parentItem()) {
        for (const auto& listener : listenersOf(*item))
            route._listenerEntries.push_back({item, listener});
        route._isStockScroller = route._isStockScroller || (route._listenerEntries.empty() && isScrollable(*item));
    }
    return route;
}
