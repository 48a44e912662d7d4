#include "MarkupDesk.h"

namespace {

class FormTest : public MarkupDesk {
protected:
    FormTest()
    {
        show(R"(Item {
            property string written
            property string done
            property int pause: 60000
            Column {
                x: 10; y: 10
                Form { }
                TextBox { objectName: "field"; value: written; onEdited: value => written = value; FormText { submitDelay: pause } }
                Choice { objectName: "choice"; model: ["a", "b"] }
                Toggle { objectName: "toggle"; onEdited: done += "toggled "; FormToggle { submitOnChange: true } }
                PushButton { objectName: "other"; text: "Other"; onClicked: done += "other "; FormButton { key: Qt.Key_F2 } }
                PushButton { objectName: "submit"; text: "Go"; enabled: written !== "-"; onClicked: done += "submitted " + written + " "; FormSubmit { } }
            }
            TextBox { objectName: "outside"; x: 10; y: 240 }
        })");
    }
    void type(const QByteArray& text)
    {
        for (const char letter : text)
            QTest::keyClick(&desk.window, letter);
    }
    void key(Qt::Key key) { QTest::keyClick(&desk.window, key); }
    QString done()
    {
        const QString done = view->property("done").toString().trimmed();
        view->setProperty("done", QString());
        return done;
    }
};

} // namespace

TEST_F(FormTest, enterPressesTheSubmitButtonFromAnyField)
{
    press(item("field"));
    type("ab");
    key(Qt::Key_Return);
    EXPECT_EQ(done(), "submitted ab");
    EXPECT_TRUE(item("submit").hasActiveFocus());
    press(item("field"));
    key(Qt::Key_F2);
    EXPECT_EQ(done(), "other");
    key(Qt::Key_Return); // does not submit the form, because another button has the focus now
    EXPECT_EQ(done(), "other");

    for (const char* name : {"toggle", "choice"}) {
        item(name).forceActiveFocus();
        key(Qt::Key_Return);
        EXPECT_EQ(done(), "submitted ab") << name;
    }

    view->setProperty("written", "");
    press(item("field"));
    type("-"); // disables the submit button
    key(Qt::Key_Return);
    EXPECT_EQ(done(), "");
    EXPECT_TRUE(item("field").hasActiveFocus());
    type("y");
    QKeyEvent held(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, {}, true);
    QCoreApplication::sendEvent(&desk.window, &held);
    EXPECT_EQ(done(), "");
    press(item("outside"));
    key(Qt::Key_Return);
    EXPECT_EQ(done(), "");
}

TEST_F(FormTest, formIsSubmittedAfterAPauseInTyping)
{
    view->setProperty("pause", 400);
    press(item("field"));
    for (const char* letter : {"a", "b", "c"}) {
        type(letter);
        QTest::qWait(30);
        EXPECT_EQ(done(), "");
    }
    EXPECT_TRUE(waitUntil([&] { return !view->property("done").toString().isEmpty(); }));
    QTest::qWait(450);
    EXPECT_EQ(done(), "submitted abc");
    EXPECT_TRUE(item("field").hasActiveFocus());

    type("d");
    press(item("toggle"));
    EXPECT_EQ(done(), "toggled submitted abcd");
}

TEST_F(FormTest, pressOutsideTheFormLeavesTheTextField)
{
    press(item("field"));
    type("x");
    press(item("field"));
    desk.fingerDown(1, {350, 200}); // may be a resting hand, so the field keeps the focus until the finger is lifted
    QTest::qWait(20);
    EXPECT_TRUE(item("field").hasActiveFocus());
    desk.fingerUp(1, {350, 200});
    EXPECT_TRUE(waitUntil([&] { return item("submit").hasActiveFocus(); }));
    press(item("field"));
    desk.mouseDown({350, 200});
    desk.mouseUp({350, 200});
    EXPECT_TRUE(waitUntil([&] { return item("submit").hasActiveFocus(); }));
    EXPECT_EQ(view->property("written"), "x");
    EXPECT_EQ(done(), "");

    press(item("field"));
    press(item("outside"));
    QTest::qWait(20);
    EXPECT_TRUE(item("outside").hasActiveFocus());

    view->setProperty("written", "-"); // disables the submit button
    press(item("field"));
    desk.mouseDown({350, 200});
    desk.mouseUp({350, 200});
    QTest::qWait(20);
    EXPECT_TRUE(item("field").hasActiveFocus());
}
