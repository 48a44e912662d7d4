#include "MarkupDesk.h"

#include <toolkit/FocusKeeper.h>
#include <toolkit/ViewTags.h>

#include <qpa/qplatforminputcontext.h>
#include <qpa/qwindowsysteminterface.h>
#include <QPushButton>
#include <QtGui/private/qinputmethod_p.h>

namespace {

class FocusTest : public testing::Test {
protected:
    FocusTest() { screen.setFocus(true); }

    static QQuickItem& asScope(QQuickItem& item) // call it before the item has children
    {
        item.setFlag(QQuickItem::ItemIsFocusScope);
        return item;
    }

    Desk desk;
    FocusKeeper keeper{desk.window};
    QQuickItem& screen = asScope(desk.add({0, 0, 400, 300}));
    QQuickItem& panel = desk.add({0, 0, 100, 300}, &screen);
    QQuickItem& field = desk.add({0, 0, 100, 40}, &panel);
};

using ShortcutTest = MarkupDesk;
using PreeditTest = MarkupDesk;
using KeyboardFocusTest = MarkupDesk;

class HeldKeyTest : public MarkupDesk {
protected:
    // Simulates a held key. Qt reports it as auto-repeat events, or on X11 as releases that are followed immediately by
    // a press.
    void hold(QWindow& window, Qt::Key key, Qt::KeyboardModifiers modifiers, bool isAutoRepeat)
    {
        const auto send = [&](QEvent::Type type, bool isRepeated) {
            QWindowSystemInterface::handleExtendedKeyEvent(&window, _time, type, key, modifiers, 30 + key % 90, 0, 0,
                key == Qt::Key_Space ? " " : "", isAutoRepeat && isRepeated);
            QCoreApplication::processEvents();
        };
        send(QEvent::KeyPress, false);
        for (int i = 0; i < 3; ++i) {
            _time += 40;
            send(QEvent::KeyRelease, true);
            send(QEvent::KeyPress, true);
        }
        _time += 40;
        send(QEvent::KeyRelease, false);
        _time += 1000;
    }

private:
    ulong _time = 1000;
};

// Keeps the preedit text until the program requests it, like an on-screen keyboard. Depending on the input method, the
// text arrives when the program calls `commit` or `reset`, or only in a later event.
class Composer : public QPlatformInputContext {
public:
    enum class Response { Commit, Reset, CommitNowAndLater, Later };

    explicit Composer(Response response) : _response(response) { method().testContext = this; }
    ~Composer() override { method().testContext = nullptr; }

    void compose(const QString& word)
    {
        _word = word;
        QInputMethodEvent composing(word, {});
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composing);
    }
    void commit() override
    {
        if (_response == Response::Reset)
            return;
        if (_response == Response::CommitNowAndLater || _response == Response::Later)
            QMetaObject::invokeMethod(this, [word = _word] { write(word); }, Qt::QueuedConnection);
        const QString word = std::exchange(_word, {});
        write(_response == Response::Later ? QString() : word);
    }
    void reset() override { write(std::exchange(_word, {})); }

private:
    static QInputMethodPrivate& method() { return *QInputMethodPrivate::get(QGuiApplication::inputMethod()); }
    static void write(const QString& word)
    {
        QInputMethodEvent finished;
        finished.setCommitString(word);
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &finished);
    }

    const Response _response;
    QString _word;
};

class Tag : public ViewTag {
public:
    Tag(const char* tag, QQuickItem& element)
    {
        setParent(&element);
        setProperty("tag", tag);
        componentComplete();
    }
};

} // namespace

TEST_F(FocusTest, hiddenFieldLosesTheFocus)
{
    field.forceActiveFocus();
    ASSERT_EQ(desk.window.activeFocusItem(), &field);
    panel.setVisible(false);
    EXPECT_EQ(desk.window.activeFocusItem(), &screen);
}

TEST_F(FocusTest, actionOnAViewTagWaitsForItsElement)
{
    QStringList reached;
    const auto reach = [&](const char* note) {
        ViewTags::execute("search", [&reached, note](QQuickItem& element) { reached << note + element.objectName(); });
    };
    reach("first ");
    reach("second ");
    EXPECT_EQ(reached, QStringList());

    field.setObjectName("field");
    new Tag("search", field);
    EXPECT_EQ(reached, QStringList({"first field", "second field"}));

    auto& newer = desk.add({0, 0, 10, 10}, &panel);
    newer.setObjectName("newer");
    new Tag("search", newer);
    // Removing the earlier item must not remove the name, which now belongs to the newer one.
    field.setParentItem(nullptr);
    reach("third ");
    EXPECT_EQ(reached.takeLast(), "third newer");

    newer.setParentItem(nullptr);
    reach("late ");
    EXPECT_EQ(reached.size(), 2);
    newer.setParentItem(&panel);
    EXPECT_EQ(reached.takeLast(), "late newer");

    ViewTags::focus("search");
    EXPECT_TRUE(QTest::qWaitFor([&] { return desk.window.activeFocusItem() == &newer; }));
}

TEST_F(PreeditTest, preeditTextIsCommittedOnceBeforeAButtonIsPressed)
{
    const FocusKeeper keeper(desk.window);
    show(R"(Row {
        id: page
        property string saved
        TextBox { id: note; objectName: "note" }
        PushButton { objectName: "save"; enabled: note.text !== ""; focusPolicy: Qt.TabFocus; onClicked: page.saved = note.text }
    })");
    item("note").forceActiveFocus();
    using enum Composer::Response;
    for (const auto response : {Commit, Reset, CommitNowAndLater, Later}) {
        Composer composer(response);
        item("note").setProperty("text", "");
        view->setProperty("saved", "");
        composer.compose("red");
        press(item("save"));
        EXPECT_EQ(view->property("saved"), response == Later ? "" : "red") << int(response);
        QCoreApplication::processEvents();
        EXPECT_EQ(item("note").property("text"), "red") << int(response);
    }
}

TEST_F(ShortcutTest, worksOnLayoutsWithoutLatinLetters)
{
    const FocusKeeper keeper(desk.window);
    show("Item { id: page; property int count; TextBox { objectName: 'note'; text: 'word' } "
         "Shortcut { sequences: ['Ctrl+S', 'Ctrl+W', 'Ctrl+0']; onActivated: ++page.count } }");
    const auto press = [&](int key, quint32 scanCode, bool isRepeated = false) {
        QWindowSystemInterface::handleExtendedKeyEvent(
            &desk.window, QEvent::KeyPress, key, Qt::ControlModifier, scanCode, 0, 0, QString(), isRepeated);
    };
    press(0x42B, 39); // Russian layout
    press(0x42B, 39, true);
    press(0x3A3, 39); // Greek layout
    press(Qt::Key_Apostrophe, 25); // Hebrew layout
    press(Qt::Key_Agrave, 19); // French layout
    press(Qt::Key_ssharp, 39); // a Latin letter, so it does not trigger Ctrl+S
    press(Qt::Key_Apostrophe, 48); // apostrophe key of an English keyboard, which does not trigger Ctrl+W
    QCoreApplication::processEvents();
    EXPECT_EQ(view->property("count").toInt(), 5);
    item("note").forceActiveFocus();
    item("note").setProperty("cursorPosition", 4); // clears the selection
    press(0x424, 38); // Ctrl+A must select the text before the next key replaces it
    QWindowSystemInterface::handleKeyEvent(&desk.window, QEvent::KeyPress, 0x424, {}, QStringLiteral("\u0444"));
    QCoreApplication::processEvents();
    EXPECT_EQ(item("note").property("text").toString(), QStringLiteral("\u0444"));
}

TEST_F(ShortcutTest, isBlockedByANativeDialog)
{
    const FocusKeeper keeper(desk.window);
    show("Item { id: page; property int closed; Shortcut { sequence: 'Ctrl+W'; onActivated: ++page.closed } }");
    const auto press = [&] {
        QTest::keyClick(&desk.window, Qt::Key_W, Qt::ControlModifier);
        return view->property("closed").toInt();
    };
    EXPECT_EQ(press(), 1);
    {
        QWindow dialog;
        dialog.setModality(Qt::WindowModal);
        dialog.setTransientParent(&desk.window);
        dialog.show();
        desk.window.requestActivate(); // some desktops allow this although the dialog is modal
        EXPECT_EQ(press(), 1);
    }
    EXPECT_EQ(press(), 2);
}

TEST_F(KeyboardFocusTest, focusRingReappearsWhenTheWindowIsActivatedAgain)
{
    const FocusKeeper keeper(desk.window);
    show("Row { PushButton { focus: true } PushButton { objectName: 'reached' } }");
    QTest::keyClick(&desk.window, Qt::Key_Tab);
    const auto isSeen = [&] { return item("reached").property("visualFocus").toBool(); };
    ASSERT_TRUE(QTest::qWaitFor(isSeen));
    QWindow other;
    other.show();
    other.requestActivate();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !isSeen(); }));
    desk.window.requestActivate();
    EXPECT_TRUE(QTest::qWaitFor(isSeen));
}

TEST_F(KeyboardFocusTest, emptyListPassesTheFocusOnlyToItsSibling)
{
    show(R"(Row {
        PushButton { objectName: "far" }
        Column {
            RowList { objectName: "list"; width: 100; height: 100; model: 0 }
            PushButton { objectName: "near" }
        }
    })");
    for (const bool isNearEnabled : {false, true}) {
        item("near").setEnabled(isNearEnabled);
        item("far").forceActiveFocus();
        item("list").forceActiveFocus();
        QCoreApplication::processEvents();
        EXPECT_TRUE(item(isNearEnabled ? "near" : "list").hasActiveFocus());
    }
}

TEST_F(HeldKeyTest, pressesAButtonOnceButRepeatsText)
{
    const FocusKeeper keeper(desk.window);
    show(R"(Row {
        id: page
        property string done
        function add(what) { done += what }
        PushButton { objectName: "button"; text: "Button"; onClicked: page.add("b") }
        PushButton { objectName: "repeating"; text: "More"; autoRepeat: true; onClicked: page.add("m") }
        PushButton { objectName: "asking"; text: "Close"; onClicked: { page.add("?"); answer.forceActiveFocus() } }
        PushButton { id: answer; text: "Yes"; onClicked: page.add("!") }
        Choice { objectName: "choosing"; popup { enter: null; exit: null } popup.onOpened: { page.add("c"); popup.close() } }
        PushButton { objectName: "leading"; text: "Open"; onClicked: note.forceActiveFocus() }
        TextBox { id: note; objectName: "note"; onTextChanged: page.add(text === "" ? "" : "t") }
        Shortcut { sequence: "Ctrl+W"; autoRepeat: false; onActivated: page.add("w") }
        Shortcut { sequence: "Ctrl+Z"; onActivated: page.add("z") }
        Shortcut { sequence: "Ctrl+Shift+W"; autoRepeat: false; onActivated: page.add("W") }
        Shortcut { sequence: "Ctrl+Shift+Z"; onActivated: page.add("Z") }
        Shortcut { sequence: "Escape"; onActivated: page.add("e") }
    })");

    struct Case {
        const char* target;
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        const char* done;
    };
    constexpr Case cases[] = {
        {"button", Qt::Key_Space, Qt::NoModifier, "b"},
        {"repeating", Qt::Key_Space, Qt::NoModifier, "mmmm"},
        {"asking", Qt::Key_Space, Qt::NoModifier, "?"},
        {"asking", Qt::Key_Return, Qt::NoModifier, "?"},
        {"choosing", Qt::Key_Space, Qt::NoModifier, "c"},
        {"leading", Qt::Key_Space, Qt::NoModifier, ""},
        {"note", Qt::Key_Space, Qt::NoModifier, "tttt"},
        {"button", Qt::Key_W, Qt::ControlModifier, "w"},
        {"button", Qt::Key_Z, Qt::ControlModifier, "zzzz"},
        {"button", Qt::Key_W, Qt::ControlModifier | Qt::ShiftModifier, "W"},
        {"button", Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier, "ZZZZ"},
        {"button", Qt::Key_Escape, Qt::NoModifier, "e"},
    };
    for (const auto& [target, key, modifiers, done] : cases)
        for (const bool isAutoRepeat : {true, false}) {
            item("note").setProperty("text", "");
            view->setProperty("done", "");
            item(target).forceActiveFocus();
            hold(desk.window, key, modifiers, isAutoRepeat);
            EXPECT_EQ(view->property("done").toString().toStdString(), done)
                << target << key << (isAutoRepeat ? " auto-repeat" : "");
        }
}

TEST_F(HeldKeyTest, pressesAButtonInAWidgetDialogOnce)
{
    const FocusKeeper keeper(desk.window);
    QPushButton button;
    int clicks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&] { ++clicks; });
    button.show();
    button.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return button.hasFocus(); }));
    for (const bool isAutoRepeat : {true, false}) {
        clicks = 0;
        hold(*button.windowHandle(), Qt::Key_Space, {}, isAutoRepeat);
        EXPECT_EQ(clicks, 1) << isAutoRepeat;
    }
}

TEST_F(HeldKeyTest, typesTextAgainAfterItsRelease)
{
    const FocusKeeper keeper(desk.window);
    show("Row { PushButton { objectName: 'button' } TextBox { objectName: 'note' } }");
    ulong time = 1000;
    const auto send = [&](QEvent::Type type, Qt::Key key, const QString& text, bool isRepeated) {
        constexpr quint32 scanCode = 91; // key on the numeric keypad
        QWindowSystemInterface::handleExtendedKeyEvent(
            &desk.window, time += 40, type, key, {}, scanCode, 0, 0, text, isRepeated);
        QCoreApplication::processEvents();
    };
    item("button").forceActiveFocus();
    for (const bool isRepeated : {false, true})
        send(QEvent::KeyPress, Qt::Key_Delete, {}, isRepeated);
    send(QEvent::KeyRelease, Qt::Key_Delete, {}, false);
    item("note").forceActiveFocus();
    send(QEvent::KeyPress, Qt::Key_Period, ".", false);
    EXPECT_EQ(item("note").property("text").toString(), ".");
}

// For Korean, IBus consumes the space key, commits the word, and then sends the key to the text field itself.
TEST_F(HeldKeyTest, typesTextThroughAnInputMethodAfterItsRelease)
{
    const FocusKeeper keeper(desk.window);
    show("Row { PushButton { objectName: 'button' } TextBox { objectName: 'note' } }");
    constexpr quint32 scanCode = 65;
    item("button").forceActiveFocus();
    for (const bool isRepeated : {false, true})
        QWindowSystemInterface::handleExtendedKeyEvent(
            &desk.window, 1000, QEvent::KeyPress, Qt::Key_Space, {}, scanCode, 0, 0, " ", isRepeated);
    QWindowSystemInterface::handleExtendedKeyEvent(
        &desk.window, 1040, QEvent::KeyRelease, Qt::Key_Space, {}, scanCode, 0, 0, " ", false);
    QCoreApplication::processEvents();
    item("note").forceActiveFocus();
    QKeyEvent handedOn(QEvent::KeyPress, Qt::Key_Space, {}, scanCode, 0, 0, " ");
    QCoreApplication::sendEvent(QGuiApplication::focusObject(), &handedOn);
    EXPECT_EQ(item("note").property("text").toString(), " ");
}

// If a message appears while the user is typing, the user notices it only after some more keys. If the user has
// requested the message, the next key is already the answer.
TEST_F(HeldKeyTest, typingDoesNotAnswerAMessageThatHasJustAppeared)
{
    const FocusKeeper keeper(desk.window);
    show(R"(Row {
        id: page
        property int answers
        TextBox { objectName: "note" }
        PushButton { objectName: "answer"; onClicked: ++page.answers }
        PushButton { onClicked: ++page.answers }
    })");
    ulong time = 1000;
    const auto type = [&](const std::string& keys) {
        for (const char key : keys) {
            if (key == '!') { // switches to another window and back
                QWindow other;
                other.show();
                other.requestActivate();
                desk.window.requestActivate();
                continue;
            }
            const bool isCommand = key == '\x13'; // Ctrl+S
            const int code = isCommand ? Qt::Key_S : key == '\t' ? Qt::Key_Tab : std::toupper(key);
            for (const auto event : {QEvent::KeyPress, QEvent::KeyRelease})
                QWindowSystemInterface::handleExtendedKeyEvent(&desk.window, time += 40, event, code,
                    isCommand ? Qt::ControlModifier : Qt::NoModifier, quint32(key), 0, 0, QChar::fromLatin1(key));
            QCoreApplication::processEvents();
        }
    };
    struct Case {
        const char* before; // keys that are pressed before the message appears
        const char* after;
        int answers;
    };
    for (const auto& [before, after, answers] :
        {Case{"a", " ", 0}, {"a", "b ", 0}, {"a", "b\t ", 1}, {"a\x13", " ", 1}, {"a\x13", "b ", 0}, {"a", "! ", 1}}) {
        view->setProperty("answers", 0);
        item("note").forceActiveFocus();
        type(before);
        item("answer").forceActiveFocus();
        type(after);
        EXPECT_EQ(view->property("answers"), answers) << before << '|' << after;
    }
}
