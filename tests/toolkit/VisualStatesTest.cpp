#include <framework/Commands.h>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <support/Await.h>
#include <support/Desk.h>

namespace {

constexpr auto menuMarkup = R"(
import QtQuick
import Quillmark.Toolkit

Item {
    id: menu
    property var wanted: CommandType.Save
    property var isOpen: false
    property var seen: []
    property alias pinState: pin.state

    opacity: 0
    states: [
        State { name: "MenuNone" },
        State { name: "MenuSave"; PropertyChanges { menu.opacity: 0.5 } },
        State { name: "MenuEdit"; PropertyChanges { menu.opacity: 1 } }
    ]
    transitions: Transition { NumberAnimation { property: "opacity"; duration: 50 } }
    onStateChanged: seen = seen.concat(state)

    VisualStates { prefix: "Menu"; state: menu.wanted; type: "CommandType" }
    StateGroup { id: pin; states: [State { name: "True" }, State { name: "False" }, State { name: "Soon" }] }
    VisualStates { group: pin; state: menu.isOpen }
}
)";

} // namespace

TEST(VisualStates, followEnumeratorsBoolsAndStrings)
{
    QQmlEngine engine;
    engine.addImportPath("qrc:/qt/qml");
    QQmlComponent component(&engine);
    component.setData(menuMarkup, {});
    const std::unique_ptr<QObject> menu(component.create());
    ASSERT_TRUE(menu) << component.errorString().toStdString();
    EXPECT_EQ(menu->property("state"), "MenuSave");
    EXPECT_EQ(menu->property("opacity"), 0.5); // the initial state is set without an animation
    EXPECT_EQ(menu->property("pinState"), "False");

    menu->setProperty("isOpen", true);
    EXPECT_EQ(menu->property("pinState"), "True");
    menu->setProperty("isOpen", "Soon");
    EXPECT_EQ(menu->property("pinState"), "Soon");
    menu->setProperty("isOpen", "Never");
    EXPECT_EQ(menu->property("pinState"), "Soon");

    menu->setProperty("seen", QStringList());
    for (const int wanted : {int(CommandType::Edit), int(CommandType::Undo), int(CommandType::None)})
        menu->setProperty("wanted", wanted);
    EXPECT_EQ(menu->property("state"), "MenuEdit");
    EXPECT_TRUE(waitUntil([&] { return menu->property("opacity") == 0; }));
    EXPECT_EQ(menu->property("seen").toStringList(), (QStringList{"MenuEdit", "MenuNone"}));
}
