#include "MarkupDesk.h"

#include <QLineEdit>
#include <toolkit/UserActivity.h>

using namespace std::chrono_literals;

namespace {

using UserActivityTest = MarkupDesk;

} // namespace

TEST_F(UserActivityTest, onlyKeysInTextFieldsCountAsTyping)
{
    show(R"(Row {
        PushButton { objectName: "button"; text: "Open" }
        TextBox { objectName: "search" }
        TextEdit { objectName: "note"; width: 100; height: 100 }
    })");
    struct Case {
        const char* place;
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        bool isTyping;
    };
    constexpr Case cases[] = {
        {"search", Qt::Key_A, Qt::NoModifier, true},
        {"search", Qt::Key_Return, Qt::NoModifier, true}, // shows a search result, after which the user may type again
        {"search", Qt::Key_S, Qt::ControlModifier, false},
        {"search", Qt::Key_Control, Qt::NoModifier, false},
        {"note", Qt::Key_Backspace, Qt::NoModifier, true},
        {"button", Qt::Key_A, Qt::NoModifier, false},
        {"button", Qt::Key_Return, Qt::NoModifier, false},
    };
    for (const auto& [place, key, modifiers, isTyping] : cases) {
        const UserActivity userActivity;
        item(place).forceActiveFocus();
        QTest::keyClick(&desk.window, key, modifiers);
        EXPECT_EQ(userActivity.isWriting(), isTyping) << place << key;
    }

    const UserActivity userActivity;
    item("search").forceActiveFocus();
    QInputMethodEvent half(QStringLiteral("ni"), {}); // incomplete input of a Chinese word
    QCoreApplication::sendEvent(QGuiApplication::focusObject(), &half);
    await(delay(1200ms)); // pause before the next character
    EXPECT_TRUE(userActivity.isWriting());
    press(item("button"));
    EXPECT_FALSE(userActivity.isWriting());
    QTest::keyClick(&desk.window, Qt::Key_Return);
    await(delay(600ms));
    EXPECT_FALSE(userActivity.isWriting());
    item("note").forceActiveFocus();
    QTest::keyClick(&desk.window, Qt::Key_Return);
    await(delay(600ms));
    EXPECT_TRUE(userActivity.isWriting());
    await(userActivity.untilIdle());
    EXPECT_GE(userActivity.idleTime(), 500ms);
}

// After entering a file name, the user waits for the result.
TEST_F(UserActivityTest, typingEndsWhenTheDialogWithTheFieldCloses)
{
    const UserActivity userActivity;
    QLineEdit name;
    name.show();
    name.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return name.hasFocus(); }));
    QTest::keyClicks(&name, "plan");
    EXPECT_TRUE(userActivity.isWriting());
    name.close();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !userActivity.isWriting(); }, 200));
}

TEST_F(UserActivityTest, writingContinuesBetweenWordsUntilARequest)
{
    show(R"(Row {
        PushButton { objectName: "button"; text: "Save" }
        InkInput { objectName: "pad"; width: 100; height: 100 }
    })");
    const UserActivity userActivity;
    press(item("button"));
    EXPECT_FALSE(userActivity.isWriting());

    const QPointF start = item("pad").mapToScene({20, 20});
    desk.penDown(start);
    await(delay(600ms)); // the pen does not move
    EXPECT_TRUE(userActivity.isWriting());
    desk.penUp(start);
    await(delay(1200ms)); // pause before the next word
    desk.fingerDown(1, {380, 280}); // the palm touches the screen
    EXPECT_TRUE(userActivity.isWriting());
    press(item("button"));
    EXPECT_FALSE(userActivity.isWriting());

    desk.penDown(start);
    desk.window.hide(); // a hidden window does not receive the release
    EXPECT_TRUE(QTest::qWaitFor([&] { return !userActivity.isWriting(); }, 3000));
}

TEST_F(UserActivityTest, scrollingDoesNotCountAsWriting)
{
    struct Pages : PointerListener {
        bool pointerPressed(const PointerSample&) override { return true; }
    } pages;
    PointerHub::listen(desk.add({0, 0, 400, 300}), pages);
    const UserActivity userActivity;
    desk.fingerDown(1, {100, 100});
    desk.fingerMove(1, {100, 200});
    EXPECT_FALSE(userActivity.isWriting());
    desk.fingerUp(1, {100, 200});
    EXPECT_FALSE(userActivity.isWriting());
}
