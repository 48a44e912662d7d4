#include <framework/Errors.h>
#include <gtest/gtest.h>
#include <presentation/builder/ReorderPayload.h>

namespace {

using Letters = std::vector<std::shared_ptr<QString>>;

// All items have the same text, because they must be compared by identity, not by value.
class ReorderPayloadTest : public testing::Test {
protected:
    // Creates a list from digits, which are indexes in `letters`.
    Letters order(const char* places) const
    {
        Letters items;
        for (const char* place = places; *place; ++place)
            items.push_back(letters[*place - '1']);
        return items;
    }
    std::string places(const std::vector<std::shared_ptr<QString>>& items) const
    {
        std::string text;
        for (const auto& item : items)
            text += static_cast<char>('1' + findIndex(letters, [&](const auto& letter) { return letter == item; }));
        return text;
    }

    const Letters letters = [] {
        Letters items;
        for (int index = 0; index < 7; ++index)
            items.push_back(std::make_shared<QString>("same"));
        return items;
    }();
};

} // namespace

TEST_F(ReorderPayloadTest, containsTheChangedRangeAndAppliesItToOtherLists)
{
    struct Case {
        const char* after; // order after the change of 1 2 3 4 5
        const char* changed;
        int first;
        int last;
        const char* repeated; // the same change applied to 7 1 2 3 4 5 6
    };
    for (const auto& [after, changed, first, last, repeated] : {
             Case{"12345", "", 0, 0, "7123456"},
             Case{"13425", "342", 2, 4, "7134256"},
             Case{"52341", "52341", 1, 5, "7523416"},
             Case{"14235", "423", 2, 4, "7142356"},
         }) {
        const ReorderPayload<QString> payload(order("12345"), order(after));
        EXPECT_EQ(places(payload.afterReorder()), changed);
        EXPECT_EQ(payload.firstIndexChanged(), first) << after;
        EXPECT_EQ(payload.lastIndexChanged(), last) << after;
        ObservableCollection<std::shared_ptr<QString>> target(order("7123456"));
        payload.reorder(target);
        EXPECT_EQ(places(target.items()), repeated) << after;
    }
}

TEST_F(ReorderPayloadTest, rejectsEmptyListsAndDifferentLengths)
{
    EXPECT_THROW(ReorderPayload<QString>(order("12"), order("1")), ArgumentError);
    EXPECT_THROW(ReorderPayload<QString>({}, {}), ArgumentError);
}
