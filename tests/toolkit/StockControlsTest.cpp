#include "Desk.h"

#include <QQmlComponent>
#include <QQmlEngine>
#include <support/Await.h>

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

        Button { width: 80; height: 40; onClicked: clicks += 1 }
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

TEST(PointerHub, realControlsWorkOverTheListeningPage)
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

    // A press beside a menu closes it and does nothing else; what stays open is in nobody's way.
    for (const auto& [name, isClosed] :
        {std::pair("menu", true), std::pair("palette", false), std::pair("hint", false)}) {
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
