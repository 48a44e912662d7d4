#include <gtest/gtest.h>
#include <platform/DialogReader.h>
#include <QAccessible>
#include <QApplication>
#include <QLibraryInfo>
#include <QLineEdit>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>
#include <QSpinBox>
#include <QtGui/private/qguiapplication_p.h>
#include <QVersionNumber>

// Qt's own answer never comes, and Orca asks for it whenever somebody goes to the last word.
TEST(DialogReaderTest, readsANameAndANumberToTheirEnd)
{
    tellOfDialogs();
    QLineEdit name("two words");
    QSpinBox copies;
    copies.setValue(12);
    for (const auto& [line, word] : {std::pair<QWidget*, QString>{&name, "words"}, {&copies, "12"}}) {
        auto* const text = QAccessible::queryAccessibleInterface(line)->textInterface();
        ASSERT_TRUE(text);
        int start = 0;
        int end = 0;
        EXPECT_EQ(text->textAtOffset(text->characterCount(), QAccessible::WordBoundary, &start, &end), word);
    }
}

TEST(DialogReaderTest, saysWhatTheKeysChooseInABox)
{
    if (QLibraryInfo::version() >= QVersionNumber(6, 8))
        GTEST_SKIP() << "Qt tells of it by itself.";
    static QStringList heard;
    auto& desktop = *QGuiApplicationPrivate::platformIntegration()->accessibility();
    desktop.setActive(true);
    const auto before = QAccessible::installUpdateHandler([](QAccessibleEvent* event) {
        if (event->type() == QAccessible::ObjectShow)
            heard << event->accessibleInterface()->text(QAccessible::Name);
    });
    QComboBox paper;
    paper.addItems({"A4", "A5"});
    ChoiceReader reader;
    reader.follow(paper);
    QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
    QApplication::sendEvent(&paper, &down);
    QAccessible::installUpdateHandler(before);
    desktop.setActive(false);
    EXPECT_EQ(heard, QStringList("A5"));
}
