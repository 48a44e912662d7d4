#include <framework/NavigationCollection.h>
#include <gtest/gtest.h>

namespace {

// Returns all entries, the oldest first, with the current one in brackets.
QString content(const NavigationCollection<char>& entries)
{
    QString text;
    for (const char entry : entries.history())
        text.prepend(QLatin1Char(entry));
    if (entries.hasCurrent())
        text += QStringLiteral("[%1]").arg(QLatin1Char(entries.current()));
    for (const char entry : entries.future())
        text += QLatin1Char(entry);
    return text;
}

} // namespace

TEST(NavigationCollection, pushReplacesTheEntriesAfterTheCurrentOne)
{
    NavigationCollection<char> entries;
    EXPECT_EQ(content(entries), "");
    EXPECT_THROW(entries.goBack(), InvalidOperationError);
    for (const char entry : {'a', 'b', 'c'})
        entries.push(entry);
    EXPECT_THROW(entries.goForward(), InvalidOperationError);
    EXPECT_EQ(entries.goBack(), 'b');
    EXPECT_EQ(content(entries), "a[b]c");
    EXPECT_EQ(entries.goForward(), 'c');
    entries.goBack();
    entries.push('d');
    EXPECT_EQ(content(entries), "ab[d]");
    entries.goBack();
    entries.clear();
    EXPECT_EQ(content(entries), "[b]");
    EXPECT_FALSE(entries.canGoBack() || entries.canGoForward());
}

TEST(NavigationCollection, limitRemovesOnlyEntriesBeforeTheCurrentOne)
{
    NavigationCollection<char> entries;
    entries.setMaxCount(3);
    for (const char entry : {'a', 'b', 'c', 'd'})
        entries.push(entry);
    EXPECT_EQ(content(entries), "abc[d]");
    entries.push('e');
    EXPECT_EQ(content(entries), "bcd[e]");

    while (entries.canGoBack())
        entries.goBack();
    entries.setMaxCount(2);
    EXPECT_EQ(content(entries), "[b]cde");
    entries.goForward();
    entries.goForward();
    EXPECT_EQ(content(entries), "[d]e");
}
