#pragma once

#include <framework/Failures.h>
#include <toolkit/PointerHub.h>

#include <QPointer>

// The listeners of the topmost item at a point and of its parents, from the inside out.
class PointerRoute {
public:
    struct Stop {
        QPointer<QQuickItem> item;
        std::weak_ptr<PointerListener> listener;
    };
    using Stops = std::vector<Stop>;

    PointerRoute() = default;
    // Ignores items whose property `passing` is true: `passesFingers` lets touches through, and `passesWheel` lets
    // wheel events through.
    static PointerRoute find(const QQuickWindow& window, const Point2D& point, const char* passing = nullptr);
    // Returns whether this is the first listener that was ever added to the item.
    static bool add(QQuickItem& item, PointerListener& listener);

    // The topmost item that has a listener or is a stock control, or null.
    QQuickItem* top() const { return _top; }
    const Stops& stops() const { return _stops; }
    // Whether the topmost item is a stock control, which then is the only one to receive presses.
    bool isStockControl() const { return _isStockControl; }
    // Whether there is a stock control that scrolls, such as a Flickable, before the first listener.
    bool isStockScroller() const { return _isStockScroller; }

    // Whether both routes contain the same listener.
    bool meets(const PointerRoute& other) const;

    // Calls `ask` for one listener after the other until it returns true, and returns that listener. An exception
    // counts as false.
    template <class F> std::optional<Stop> offer(F ask) const
    {
        for (const Stop& stop : Stops(_stops)) { // a copy, because `ask` may cause a press that replaces this route
            bool isTaken = false;
            if (PointerListener* listener = stop.listener.lock().get())
                runGuarded([&] { isTaken = ask(*listener); });
            if (isTaken)
                return stop;
        }
        return {};
    }

private:
    QPointer<QQuickItem> _top;
    Stops _stops;
    bool _isStockControl = false;
    bool _isStockScroller = false;
};
