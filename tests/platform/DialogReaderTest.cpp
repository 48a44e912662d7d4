#include <gtest/gtest.h>
#include <platform/DialogReader.h>
#include <QAccessible>
#include <QLineEdit>
#include <QSpinBox>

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
