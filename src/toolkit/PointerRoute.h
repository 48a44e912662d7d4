#pragma once

#include <framework/Failures.h>
#include <toolkit/PointerHub.h>

#include <QPointer>

// The listeners of the topmost item at a point and of its parents, innermost first.
class PointerRoute {
public:
    struct ListenerEntry {
        QPointer<QQuickItem> item;
        std::weak_ptr<PointerListener> listener;
    };
    using ListenerEntries = std::vector<ListenerEntry>;

    PointerRoute() = default;
    // `passing` is the name of a property. Items on which it is true are ignored. The hub uses `letsTouchThrough` for
    // touches, and `letsWheelThrough` for wheel events.
    static PointerRoute find(const QQuickWindow& window, const Point2D& point, const char* passing = nullptr);
    // Adds a listener. Returns whether it is the first one that was ever added to the item.
    static bool add(QQuickItem& item, PointerListener& listener);

    // The topmost item that has a listener or is a stock control (see PointerHub), or null.
    QQuickItem* top() const { return _top; }
    const ListenerEntries& listenerEntries() const { return _listenerEntries; }
    // Whether the topmost item is a stock control, which then is the only one to receive presses.
    bool isStockControl() const { return _isStockControl; }
    // Whether a wheel event would reach a stock control that scrolls, such as a Flickable, before the first listener.
    bool isStockScroller() const { return _isStockScroller; }

    bool sharesListenerWith(const PointerRoute& other) const;

    // Calls `ask` for one listener after the other until it returns true, and returns that listener. An exception
    // counts as false.
    template <class F> std::optional<ListenerEntry> offer(F ask) const
    {
        for (const ListenerEntry& entry :
            ListenerEntries(_listenerEntries)) { // a copy, because `ask` may cause a press that replaces this route
            bool isTaken = false;
            if (PointerListener* listener = entry.listener.lock().get())
                runGuarded([&] { isTaken = ask(*listener); });
            if (isTaken)
                return entry;
        }
        return {};
    }

private:
    QPointer<QQuickItem> _top;
    ListenerEntries _listenerEntries;
    bool _isStockControl = false;
    bool _isStockScroller = false;
};
