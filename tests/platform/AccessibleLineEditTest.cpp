#include <gtest/gtest.h>
#include <platform/AccessibleLineEdit.h>
#include <QAccessible>
#include <QLineEdit>

// Qt's own implementation never reaches the end of the text, and Orca calls it when the caret moves to the last word.
TEST(AccessibleLineEditTest, readsANameToItsEnd)
{
    installAccessibleLineEdit();
    QLineEdit name("two words");
    auto* const text = QAccessible::queryAccessibleInterface(&name)->textInterface();
    ASSERT_TRUE(text);
    int start = 0;
    int end = 0;
    EXPECT_EQ(text->textAtOffset(text->characterCount(), QAccessible::WordBoundary, &start, &end), "words");
}
