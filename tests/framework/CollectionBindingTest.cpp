#include <framework/CollectionBinding.h>
#include <gtest/gtest.h>

namespace {

using Texts = std::vector<QString>;

QString upper(const QString& text)
{
    return text.toUpper();
}

} // namespace

TEST(CollectionBinding, filteredTargetFollowsEveryKindOfChange)
{
    QString rejected = QStringLiteral("ay");
    ObservableCollection<QString> source({"a", "b", "c"});
    ObservableCollection<QString> target;
    CollectionBinding<QString, QString> binding(
        target, upper, [&](const QString& text) { return !rejected.contains(text); }, &source);
    EXPECT_EQ(target.items(), (Texts{"B", "C"}));
    source.insert(1, "x");
    EXPECT_EQ(target.items(), (Texts{"X", "B", "C"}));
    source.remove("b");
    EXPECT_EQ(target.items(), (Texts{"X", "C"}));
    source.replace(1, "y");
    EXPECT_EQ(target.items(), (Texts{"C"}));
    rejected = QStringLiteral("y");
    binding.refreshCondition();
    EXPECT_EQ(target.items(), (Texts{"A", "C"}));
    source.move(0, 2); // `source` is now y c a
    EXPECT_EQ(target.items(), (Texts{"C", "A"}));
    source.removeRange(0, 2);
    EXPECT_EQ(target.items(), (Texts{"A"}));
    source.clear();
    source.addRange({"y", "d"});
    EXPECT_EQ(target.items(), (Texts{"D"}));
    binding.setSource(nullptr);
    source.add("e");
    EXPECT_TRUE(target.isEmpty());
}

TEST(CollectionBinding, failedConversionDoesNotShiftOtherItems)
{
    ObservableCollection<int> source({1, 2, 3});
    ObservableCollection<int> target;
    const CollectionBinding<int, int> binding(
        target,
        [](int value) {
            if (value < 0)
                throw Error("negative");
            return value * 10;
        },
        &source);
    EXPECT_THROW(source.insert(1, {4, -1, 5}), Error);
    EXPECT_EQ(target.items(), (std::vector{10, 40, 50, 20, 30}));
    source.remove(3);
    EXPECT_EQ(target.items(), (std::vector{10, 40, 50, 20}));
}
