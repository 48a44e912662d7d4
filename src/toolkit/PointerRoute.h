#pragma once

#include <framework/Failures.h>
#include <toolkit/PointerHub.h>

#include <QPointer>

// Those who listen to the items under a point, from the topmost item up to its outermost parent.
class PointerRoute {
public:
    struct Stop {
        QPointer<QQuickItem> item;
        std::weak_ptr<PointerListener> listener;
    };
    using Stops = std::vector<Stop>;

    PointerRoute() = default;
    // Items in which the property `passing` is true are no obstacle: `passesFingers` lets a finger scroll from there,
    // `passesWheel` the wheel.
    static PointerRoute find(const QQuickWindow& window, const Point2D& point, const char* passing = nullptr);
    // True for the first one that ever listens to the item.
    static bool add(QQuickItem& item, PointerListener& listener);

    // What is pressed: an item that listens, or a stock control. Null where there is neither.
    QQuickItem* top() const { return _top; }
    const Stops& stops() const { return _stops; }
    // A stock control lies on top: presses are for it alone.
    bool isStockControl() const { return _isStockControl; }
    // Something between the point and the first listener scrolls by itself.
    bool isStockScroller() const { return _isStockScroller; }

    // Somebody listens under both points.
    bool meets(const PointerRoute& other) const;

    // Asks one after the other until somebody takes what is offered, and answers who. Whoever fails has not taken it.
    template <class F> std::optional<Stop> offer(F ask) const
    {
        for (const Stop& stop : Stops(_stops)) { // a copy: what is asked may lead to the next press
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
