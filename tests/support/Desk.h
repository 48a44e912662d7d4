#pragma once

#include <support/Near.h>
#include <toolkit/PointerHub.h>

#include <QPointingDevice>
#include <QTest>

// Offscreen window with simulated input from a mouse, a pen and fingers.
class Desk {
public:
    Desk()
    {
        window.resize(400, 300);
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowExposed(&window));
    }

    QQuickWindow window;

    // Adds an item that lives as long as the window.
    template <class T = QQuickItem> T& add(const QRectF& place, QQuickItem* parent = nullptr)
    {
        auto* item = new T(parent ? parent : window.contentItem());
        item->setPosition(place.topLeft());
        item->setSize(place.size());
        return *item;
    }

    // Renders a frame, as when the screen requests one.
    void frame()
    {
        QEvent request(QEvent::UpdateRequest);
        QCoreApplication::sendEvent(&window, &request);
    }

    const QPointingDevice& penDevice() const
    {
        using Capability = QInputDevice::Capability;
        static const QPointingDevice tip(QStringLiteral("pen"), 7, QInputDevice::DeviceType::Stylus,
            QPointingDevice::PointerType::Pen, Capability::Position | Capability::Pressure, 1, 3);
        static const QPointingDevice eraserEnd(QStringLiteral("eraser"), 8, QInputDevice::DeviceType::Stylus,
            QPointingDevice::PointerType::Eraser, Capability::Position | Capability::Pressure, 1, 3);
        return isPenTurned ? eraserEnd : tip;
    }
    // Returns whether the program has accepted the event. Otherwise, Qt synthesizes a mouse event from it.
    bool pen(QEvent::Type type, const QPointF& point, Qt::MouseButtons buttons = Qt::LeftButton,
        Qt::MouseButton button = Qt::LeftButton, double pressure = 0.5, quint64 timestampMs = 0)
    {
        QTabletEvent event(type, &penDevice(), point, window.mapToGlobal(point), pressure, 0, 0, 0, 0, 0,
            Qt::NoModifier, type == QEvent::TabletMove ? Qt::NoButton : button, buttons);
        event.setTimestamp(timestampMs);
        event.ignore();
        QObject* const receiver = type == QEvent::TabletEnterProximity || type == QEvent::TabletLeaveProximity
            ? static_cast<QObject*>(qGuiApp)
            : &window;
        QCoreApplication::sendEvent(receiver, &event);
        return event.isAccepted();
    }
    bool penDown(const QPointF& point) { return pen(QEvent::TabletPress, point); }
    bool penMove(const QPointF& point) { return pen(QEvent::TabletMove, point); }
    bool penUp(const QPointF& point) { return pen(QEvent::TabletRelease, point, Qt::NoButton); }
    bool isPenTurned = false;

    QTest::QTouchEventSequence fingers()
    {
        static QPointingDevice* const screen = QTest::createTouchDevice();
        return QTest::touchEvent(&window, screen, false);
    }
    void fingerDown(int id, const QPoint& point) { fingers().press(id, point, &window).commit(); }
    void fingerMove(int id, const QPoint& point) { fingers().move(id, point, &window).commit(); }
    void fingerUp(int id, const QPoint& point) { fingers().release(id, point, &window).commit(); }

    Qt::KeyboardModifiers modifiers; // modifier keys that are held during mouse events

    void mouse(QEvent::Type type, const QPointF& point, Qt::MouseButtons buttons,
        Qt::MouseButton button = Qt::LeftButton, quint64 timestampMs = 0)
    {
        QMouseEvent event(type, point, point, window.mapToGlobal(point),
            type == QEvent::MouseMove ? Qt::NoButton : button, buttons, modifiers);
        event.setTimestamp(timestampMs);
        QCoreApplication::sendEvent(&window, &event);
    }
    void mouseDown(const QPointF& point) { mouse(QEvent::MouseButtonPress, point, Qt::LeftButton); }
    void mouseMove(const QPointF& point, Qt::MouseButtons buttons = Qt::LeftButton)
    {
        mouse(QEvent::MouseMove, point, buttons);
    }
    void mouseUp(const QPointF& point) { mouse(QEvent::MouseButtonRelease, point, Qt::NoButton); }
};
