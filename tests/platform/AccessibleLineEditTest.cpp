#include <gtest/gtest.h>
#include <platform/AccessibleLineEdit.h>
#include <QAccessible>
#include <QLineEdit>

// Orca requests this word when the caret moves to the end of the text, and Qt's own implementation never returns.
TEST(AccessibleLineEditTest, wordAtTheEndOfTheTextIsReturned)
{
    installAccessibleLineEdit();
    QLineEdit name("two words");
    auto* const text = QAccessible::queryAccessibleInterface(&name)->textInterface();
    ASSERT_TRUE(text);
    int start = 0;
    int end = 0;
    EXPECT_EQ(text->textAtOffset(text->characterCount(), QAccessible::WordBoundary, &start, &end), "words");
}
