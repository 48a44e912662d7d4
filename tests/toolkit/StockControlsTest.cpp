#include <qpa/qwindowsysteminterface_p.h>
#include <QQmlComponent>
#include <QQmlEngine>
#include <support/Await.h>
#include <support/Desk.h>

namespace {

constexpr auto controls = R"(
import QtQuick
import QtQuick.Controls

ApplicationWindow {
    width: 400
    height: 300
    visible: true
    property int clicks: 0

    Item {
        objectName: "page"
        anchors.fill: parent

        Button {
            width: 80; height: 40; onClicked: clicks += 1
            Popup { objectName: "flyout"; x: 200; width: 80; height: 40; closePolicy: Popup.CloseOnPressOutsideParent }
        }
        TextField { objectName: "field"; y: 50; width: 80; height: 40 }
        Item { y: 100; width: 80; height: 40; TapHandler { onTapped: clicks += 10 } }
    }
    Popup { objectName: "menu"; x: 200; width: 80; height: 40 }
    Popup { objectName: "palette"; x: 200; width: 80; height: 40; closePolicy: Popup.NoAutoClose }
    ToolTip { objectName: "hint"; text: "Pen"; x: 200 }
}
)";

class Counter : public PointerListener {
public:
    bool pointerPressed(const PointerSample&) override
    {
        ++presses;
        return true;
    }
    int presses = 0;
};

} // namespace

TEST(PointerHub, controlsAboveAListenerReceiveClicks)
{
    QQmlEngine engine;
    QQmlComponent component(&engine);
    component.setData(controls, QUrl());
    const std::unique_ptr<QObject> root(component.create());
    ASSERT_TRUE(root) << component.errorString().toStdString();
    auto& window = *qobject_cast<QQuickWindow*>(root.get());
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    Counter page;
    PointerHub::listen(*window.findChild<QQuickItem*>(QStringLiteral("page")), page);
    const auto clickAt = [&](const QPoint& point) {
        QTest::mouseClick(&window, Qt::LeftButton, {}, point);
        return std::exchange(page.presses, 0);
    };

    EXPECT_EQ(clickAt({20, 20}), 0);
    EXPECT_EQ(clickAt({20, 120}), 0);
    EXPECT_EQ(root->property("clicks"), 11);
    EXPECT_EQ(clickAt({20, 70}), 0);
    EXPECT_TRUE(window.findChild<QQuickItem*>(QStringLiteral("field"))->hasActiveFocus());
    EXPECT_EQ(clickAt({300, 200}), 1);

    // A press outside of a menu only closes it. Popups that stay open do not block the press.
    for (const auto& [name, isClosed] :
        {std::pair("menu", true), std::pair("flyout", true), std::pair("palette", false), std::pair("hint", false)}) {
        QObject* const popup = root->findChild<QObject*>(QLatin1String(name));
        QMetaObject::invokeMethod(popup, "open");
        ASSERT_TRUE(waitUntil([&] { return popup->property("opened").toBool(); }));
        EXPECT_EQ(clickAt({300, 200}), isClosed ? 0 : 1) << name;
        EXPECT_EQ(clickAt({210, 10}), isClosed ? 1 : 0) << name;
        if (!isClosed)
            QMetaObject::invokeMethod(popup, "close");
        EXPECT_TRUE(waitUntil([&] { return !popup->property("visible").toBool(); })) << name;
    }
}

TEST(PointerHub, penMovesASliderOnADraggablePanel)
{
    QQmlEngine engine;
    QQmlComponent component(&engine);
    component.setData(R"(
        import QtQuick
        import QtQuick.Controls
        Item {
            width: 400; height: 300
            DragHandler { objectName: "drag"; target: null; property bool hasMoved: false; onActiveChanged: hasMoved = true }
            Slider { objectName: "slider"; width: 200; height: 40 }
        })",
        QUrl());
    const std::unique_ptr<QQuickItem> panel(qobject_cast<QQuickItem*>(component.create()));
    ASSERT_TRUE(panel) << component.errorString().toStdString();
    Desk desk;
    panel->setParentItem(desk.window.contentItem());
    PointerHub::of(desk.window);
    // As on a real desktop, where Qt synthesizes the mouse events.
    QWindowSystemInterfacePrivate::TabletEvent::setPlatformSynthesizesMouse(false);
    ulong time = 0;
    const auto pen = [&](const QPointF& point, Qt::MouseButtons buttons) {
        QWindowSystemInterface::handleTabletEvent(&desk.window, time += 10, &desk.penDevice(), point,
            desk.window.mapToGlobal(point), buttons, 0.5, 0, 0, 0, 0, 0);
        QCoreApplication::processEvents();
    };
    pen({20, 20}, Qt::LeftButton);
    for (int x = 20; x <= 150; x += 10)
        pen({double(x), 20}, Qt::LeftButton);
    EXPECT_GT(panel->findChild<QObject*>("slider")->property("value").toDouble(), 0.6);
    pen({150, 20}, Qt::NoButton);
    EXPECT_FALSE(panel->findChild<QObject*>("drag")->property("hasMoved").toBool());
}
