#include "MarkupDesk.h"

#include <QLineEdit>
#include <toolkit/Hands.h>

using namespace std::chrono_literals;

namespace {

using HandsTest = MarkupDesk;

} // namespace

TEST_F(HandsTest, typeOnlyIntoTexts)
{
    show(R"(Row {
        PushButton { objectName: "button"; text: "Open" }
        TextBox { objectName: "search" }
        TextEdit { objectName: "note"; width: 100; height: 100 }
    })");
    desk.window.requestActivate();
    struct Case {
        const char* place;
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        bool isTyping;
    };
    constexpr Case cases[] = {
        {"search", Qt::Key_A, Qt::NoModifier, true},
        {"search", Qt::Key_Return, Qt::NoModifier, true}, // leads to the next hit
        {"search", Qt::Key_S, Qt::ControlModifier, false},
        {"search", Qt::Key_Control, Qt::NoModifier, false},
        {"note", Qt::Key_Backspace, Qt::NoModifier, true},
        {"button", Qt::Key_A, Qt::NoModifier, false},
        {"button", Qt::Key_Return, Qt::NoModifier, false},
    };
    for (const auto& [place, key, modifiers, isTyping] : cases) {
        const Hands hands;
        item(place).forceActiveFocus();
        QTest::keyClick(&desk.window, key, modifiers);
        EXPECT_EQ(hands.areBusy(), isTyping) << place << key;
    }

    const Hands hands;
    item("search").forceActiveFocus();
    QInputMethodEvent half(QStringLiteral("ni"), {}); // incomplete input of a Chinese word
    QCoreApplication::sendEvent(QGuiApplication::focusObject(), &half);
    await(delay(1200ms)); // pause before the next character
    EXPECT_TRUE(hands.areBusy());
    press(item("button"));
    EXPECT_FALSE(hands.areBusy());
    QTest::keyClick(&desk.window, Qt::Key_Return);
    await(delay(600ms));
    EXPECT_FALSE(hands.areBusy());
    item("note").forceActiveFocus();
    QTest::keyClick(&desk.window, Qt::Key_Return);
    await(delay(600ms));
    EXPECT_TRUE(hands.areBusy());
    await(hands.rest());
    EXPECT_GE(hands.pause(), 500ms);
}

// After entering a file name, the user waits for the result.
TEST_F(HandsTest, haveDoneTypingWhenADialogOfTheDesktopCloses)
{
    const Hands hands;
    QLineEdit name;
    name.show();
    name.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return name.hasFocus(); }));
    QTest::keyClicks(&name, "plan");
    EXPECT_TRUE(hands.areBusy());
    name.close();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !hands.areBusy(); }, 200));
}

TEST_F(HandsTest, writeFromTheFirstPointOfAStrokeOn)
{
    show(R"(Row {
        PushButton { objectName: "button"; text: "Save" }
        InkInput { objectName: "pad"; width: 100; height: 100 }
    })");
    const Hands hands;
    press(item("button"));
    EXPECT_FALSE(hands.areBusy());

    const QPointF start = item("pad").mapToScene({20, 20});
    desk.penDown(start);
    await(delay(600ms)); // the pen does not move
    EXPECT_TRUE(hands.areBusy());
    desk.penUp(start);
    await(delay(1200ms)); // until the next word
    desk.fingerDown(1, {380, 280}); // the hand comes to rest
    EXPECT_TRUE(hands.areBusy());
    press(item("button"));
    EXPECT_FALSE(hands.areBusy());

    desk.penDown(start);
    desk.window.hide(); // a hidden window does not receive the release
    EXPECT_TRUE(QTest::qWaitFor([&] { return !hands.areBusy(); }, 3000));
}

TEST_F(HandsTest, doNotWriteWhileAFingerScrolls)
{
    struct Pages : PointerListener {
        bool pointerPressed(const PointerSample&) override { return true; }
    } pages;
    PointerHub::listen(desk.add({0, 0, 400, 300}), pages);
    const Hands hands;
    desk.fingerDown(1, {100, 100});
    desk.fingerMove(1, {100, 200});
    EXPECT_FALSE(hands.areBusy());
    desk.fingerUp(1, {100, 200});
    EXPECT_FALSE(hands.areBusy());
}
