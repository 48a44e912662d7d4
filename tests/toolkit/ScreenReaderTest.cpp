#include "MarkupDesk.h"

#include <toolkit/ScreenReader.h>

#include <QAccessible>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>
#include <QtGui/private/qguiapplication_p.h>

namespace {

// Returns what a screen reader finds in an item, one line for each element, such as "Button Print (3 pages) off".
QStringList describe(const QAccessibleInterface& item)
{
    QStringList lines;
    for (int i = 0; i < item.childCount(); ++i) {
        auto* const child = item.child(i);
        EXPECT_EQ(item.indexOfChild(child), i);
        QString line = QVariant::fromValue(child->role()).toString() + ' ' + child->text(QAccessible::Name);
        if (const QString description = child->text(QAccessible::Description); !description.isEmpty())
            line += " (" + description + ')';
        if (const QString value = child->text(QAccessible::Value); !value.isEmpty())
            line += " = " + value;
        if (child->state().disabled)
            line += " off";
        lines << line << describe(*child);
    }
    return lines;
}

} // namespace

class ScreenReaderTest : public MarkupDesk {
protected:
    ~ScreenReaderTest() override { _desktop.setActive(false); }

    void show(const QByteArray& markup)
    {
        installAccessibility();
        MarkupDesk::show(markup);
        _desktop.setActive(true);
    }

private:
    QPlatformAccessibility& _desktop = *QGuiApplicationPrivate::platformIntegration()->accessibility();
};

TEST_F(ScreenReaderTest, getsEachTextOnceAndNoPassword)
{
    show(R"(Column {
        Label { text: "Two pages" }
        ListItem {
            text: "Page <b>1</b>"
            styled: true
            detail: "Anna"
            Accessible.name: "Page 1"
            Label { text: "3"; Accessible.name: "3 notes" }
            IconButton { text: "Delete" }
        }
        PushButton { text: "Print"; enabled: false }
        Choice { model: ["Ink", "Text"]; Accessible.name: "Kind" }
        PasswordBox { text: "abc" }
        IconButton { text: "Protractor"; checked: true }
    })");
    EXPECT_EQ(describe(*QAccessible::queryAccessibleInterface(&desk.window)),
        (QStringList{"StaticText Two pages", "ListItem Page 1 (Anna, 3 notes)", "Button Delete", "Button Print off",
            "ComboBox Kind (Ink)", "EditableText Password = •••", "CheckBox Show password", "Button Protractor (on)"}));
}

// Qt's own implementation hangs at the last word, and returns no text attributes, so that Orca reads no characters.
TEST_F(ScreenReaderTest, readsTheLastWordOfAField)
{
    show(R"(TextBox { text: "two words" })");
    auto* const text = QAccessible::queryAccessibleInterface(&desk.window)->child(0)->textInterface();
    ASSERT_TRUE(text);
    int start = 0;
    int end = 0;
    EXPECT_EQ(text->textAtOffset(9, QAccessible::WordBoundary, &start, &end), "words");
    text->attributes(0, &start, &end);
    EXPECT_EQ(end, 9);
}

TEST_F(ScreenReaderTest, getsThePositionOfTheCaret)
{
    show(R"(Item { TextBox { x: 50; y: 20; text: "two words" } })");
    auto* const line = QAccessible::queryAccessibleInterface(&desk.window)->child(0);
    line->textInterface()->setCursorPosition(0);
    const QRect caret = line->textInterface()->characterRect(0);
    EXPECT_TRUE(line->rect().contains(caret)) << caret.height();
    EXPECT_GT(caret.left(), line->rect().left() + 6); // at the first character, and not at the edge of the field
    EXPECT_GT(line->textInterface()->characterRect(4).left(), caret.right());
}

// By default, accessibility actions only change the look of a button or the shown number, and do not notify the
// program.
TEST_F(ScreenReaderTest, actionsWorkLikeClicks)
{
    show(R"(Column {
        property string heard
        IconButton { onClicked: heard = "pressed" }
        ListItem { onClicked: heard = "chosen" }
        Toggle { onEdited: value => heard = value }
        NumericTextBox { value: 2; to: 3; onValueModified: value => heard = value }
        ValueSlider { value: 5; to: 9; onMoved: value => heard = value }
        Item { enabled: false; Accessible.role: Accessible.Button; Accessible.onPressAction: heard = "behind a dialog" }
    })");
    const auto& window = *QAccessible::queryAccessibleInterface(&desk.window);
    const QString press = QAccessibleActionInterface::pressAction();
    const QString toggle = QAccessibleActionInterface::toggleAction();
    struct Case {
        QString action;
        int value;
        const char* heard;
    };
    int place = 0;
    for (const auto& [action, value, heard] : {Case{press, 0, "pressed"}, {press, 0, "chosen"}, {toggle, 0, "true"},
             {{}, 8, "3"}, {{}, 8, "8"}, {press, 0, "8"}}) {
        auto& control = *window.child(place++);
        if (action.isEmpty())
            control.valueInterface()->setCurrentValue(value);
        else
            control.actionInterface()->doAction(action);
        EXPECT_EQ(view->property("heard").toString(), heard);
    }
}

// The press must first take the focus from a text field, which reports its text only then, and close open menus,
// because these may refer to an earlier selection.
TEST_F(ScreenReaderTest, pressActionClosesMenusAndIsBlockedByDialogs)
{
    show(R"(Column {
        property string typed
        property int count: 0
        property bool isMenuOpen: menu.opened
        property Item size: size
        property Item entry: size.popup.contentItem.currentItem
        PushButton { onClicked: ++count }
        TextBox { focus: true; value: ""; onEdited: text => typed = text }
        PushButton { onClicked: menu.open(); Flyout { id: menu; Choice { id: size; model: ["A4", "A5"] } } }
    })");
    auto& button = *QAccessible::queryAccessibleInterface(&desk.window)->child(0)->actionInterface();
    press(*view->childItems().last());
    ASSERT_TRUE(waitUntil([&] { return view->property("isMenuOpen").toBool(); }));
    for (const char* const part : {"size", "entry"}) { // opening a combo box in the menu must not close the menu
        QQuickItem* pressed = nullptr;
        ASSERT_TRUE(waitUntil([&] { return (pressed = view->property(part).value<QQuickItem*>()); }));
        QAccessible::queryAccessibleInterface(pressed)->actionInterface()->doAction(
            QAccessibleActionInterface::pressAction());
    }
    EXPECT_TRUE(view->property("isMenuOpen").toBool());
    view->childItems().at(1)->forceActiveFocus();
    QTest::keyClick(&desk.window, Qt::Key_7);
    button.doAction(QAccessibleActionInterface::pressAction());
    EXPECT_EQ(view->property("count").toInt(), 1);
    EXPECT_EQ(view->property("typed").toString(), "7");
    EXPECT_FALSE(view->property("isMenuOpen").toBool());

    QWindow dialog; // simulates a native dialog, such as a file dialog
    dialog.setModality(Qt::ApplicationModal);
    dialog.show();
    button.doAction(QAccessibleActionInterface::pressAction());
    EXPECT_EQ(view->property("count").toInt(), 1);
}

// A change just before an item gets the focus is not announced, because screen readers then read the whole item.
TEST_F(ScreenReaderTest, readsOnlyTheLastOfSeveralQuickChanges)
{
    static QStringList heard;
    show("ReadOut { property int page: 1; active: focus; focus: true; interval: 20; text: 'Page ' + page }");
    const auto before = QAccessible::installUpdateHandler([](QAccessibleEvent* event) {
        if (event->type() == QAccessible::ObjectShow)
            heard << event->accessibleInterface()->text(QAccessible::Name);
    });
    view->setProperty("page", 2);
    view->setProperty("page", 3);
    QTest::qWait(60);
    view->setFocus(false);
    view->setProperty("page", 4);
    view->setFocus(true);
    QTest::qWait(60);
    view->setProperty("page", 5);
    QTest::qWait(60);
    QAccessible::installUpdateHandler(before);
    EXPECT_EQ(heard, QStringList({"Page 3", "Page 5"}));
}
