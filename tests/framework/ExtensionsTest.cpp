#include <framework/Collections.h>
#include <framework/Dates.h>
#include <framework/Randomize.h>
#include <framework/Range.h>
#include <framework/Texts.h>
#include <gtest/gtest.h>
#include <map>
#include <QLocale>

using Numbers = std::vector<int>;

TEST(Collections, itemsAreExtractedMovedAndRemoved)
{
    Numbers items{1, 2, 2, 3, 4};
    EXPECT_EQ(extract(items, [](int item) { return item == 2; }), (Numbers{2, 2}));
    EXPECT_EQ(extract(items, 1), 3);
    EXPECT_EQ(items, (Numbers{1, 4}));
    EXPECT_THROW(extract(items, 2), ArgumentOutOfRangeError);
    EXPECT_FALSE(addIfUnique(items, 4));
    EXPECT_TRUE(addIfUnique(items, 5));
    moveItem(items, 0, 2);
    EXPECT_EQ(items, (Numbers{4, 5, 1}));
    moveItem(items, 2, 1);
    EXPECT_EQ(items, (Numbers{4, 1, 5}));
    removeRange(items, {5, 7, 4});
    EXPECT_EQ(items, (Numbers{1}));
}

TEST(Collections, indicesAreFoundLimitedAndWrappedAround)
{
    const Numbers items{10, 11, 12, 13};
    EXPECT_EQ(findIndex(items, [](int item) { return item > 11; }), 2);
    EXPECT_EQ(findIndex(items, [](int item) { return item > 13; }), -1);
    EXPECT_EQ(cyclicFind(items, -1), 13);
    EXPECT_EQ(cyclicFind(items, 5), 11);
    EXPECT_EQ(nearestValidIndex(items, 10), 3);
    EXPECT_EQ(nearestValidIndex(items, -4), 0);
    EXPECT_EQ(nearestValidIndex(Numbers(), 0), -1);
    EXPECT_EQ(oscillate(5, 1), (Numbers{1, 2, 0, 3, 4}));
    EXPECT_EQ(oscillate(5, 4), (Numbers{4, 3, 2, 1, 0}));
    EXPECT_EQ(breakUp(Numbers{1, 2, 3, 4, 5, 6, 7}, 3), (std::vector<Numbers>{{1, 2, 3}, {4, 5, 6}, {7}}));
}

TEST(Collections, getOrCreateInsertsAMissingValueOnce)
{
    std::map<int, int> map;
    int created = 0;
    const auto create = [&] { return ++created; };
    EXPECT_EQ(getOrCreate(map, 7, create), 1);
    EXPECT_EQ(getOrCreate(map, 7, create), 1);
    EXPECT_EQ(getOrDefault(map, 8, 5), 5);
    EXPECT_EQ(map.size(), 1u);
}

TEST(GenericComparer, laterCriteriaDecideOnlyTies)
{
    const GenericComparer<std::pair<int, int>> comparer({
        [](const auto& a, const auto& b) { return a.first - b.first; },
        [](const auto& a, const auto& b) { return b.second - a.second; },
    });
    std::vector<std::pair<int, int>> items{{2, 1}, {1, 1}, {1, 5}};
    std::ranges::sort(items, comparer);
    EXPECT_EQ(items, (std::vector<std::pair<int, int>>{{1, 5}, {1, 1}, {2, 1}}));
}

TEST(Range, boundsAreSortedAndLimitValues)
{
    const Range<double> range(10, 0.1);
    EXPECT_EQ(range, Range<double>(0.1, 10));
    EXPECT_EQ(range.fitIn(12), 10);
    EXPECT_EQ(range.fitIn(3.5), 3.5);
    EXPECT_EQ(range.fitIn(std::nan("")), 0.1);
    EXPECT_TRUE(range.isBetween(10) && !range.isWithin(10) && range.isWithin(9) && range.isOver(10.5));
    EXPECT_EQ(Range(1, 2).mergeWith(Range(5, 6)), Range(1, 6));
    EXPECT_EQ(Range(1, 6).mergeWith(Range(2, 3)), Range(1, 6));
    EXPECT_EQ(Range(5, 2).toString(), "Range<int>: 2 - 5");
}

TEST(Numbers, numbersAreLimitedComparedAndSnapped)
{
    EXPECT_EQ(fitInRange(5, 10, 0), 10);
    EXPECT_EQ(clamp(5, 10, 0), 5);
    EXPECT_EQ(clamp(12, 10, 0), 10);
    EXPECT_FALSE(isBetween(std::nan(""), 0.0, 1.0));
    EXPECT_TRUE(isBetween(10.0000001, 0, 10, 0.001));
    EXPECT_TRUE(equalTo(1000, 1001, 0.001, true));
    EXPECT_FALSE(equalTo(1000, 1001, 0.001));
    const std::tuple<float, float, float> snaps[] = {
        {7, 10, 10}, {5, 10, 10}, {4.9f, 10, 0}, {2.8f, 0.5f, 3}, {-7, 10, 0}};
    for (const auto& [value, increment, expected] : snaps)
        EXPECT_FLOAT_EQ(snapTo(value, increment), expected) << value;
}

TEST(Dates, datesAreComparedInUtc)
{
    const auto time = [](const char* text) { return QDateTime::fromString(text, Qt::ISODate); };
    EXPECT_TRUE(isSameDay(time("2020-03-01T23:30:00-05:00"), time("2020-03-02T04:00:00Z")));
    EXPECT_FALSE(isSameHour(time("1969-12-31T23:30:00Z"), time("1970-01-01T00:15:00Z")));
    EXPECT_EQ(daysBetween(time("2020-03-02T01:00:00Z"), time("2020-03-01T23:00:00Z")), 1);
}

TEST(Texts, fileSizesAreFormattedForTheLocale)
{
    constexpr quint64 gigabyte = 1024 * 1024 * 1024;
    const std::tuple<QLocale::Language, quint64, const char*> cases[] = {
        {QLocale::English, 0, "0 B"},
        {QLocale::English, 1023, "1,023 B"},
        {QLocale::English, 1152, "1.13 KB"},
        {QLocale::English, 1048575, "1,024.00 KB"},
        {QLocale::English, 1048576, "1.00 MB"},
        {QLocale::English, 2048 * gigabyte, "2,048.00 GB"},
        {QLocale::German, 1023, "1.023 B"},
        {QLocale::German, 1536, "1,50 KB"},
    };
    const QLocale before;
    for (const auto& [language, bytes, expected] : cases) {
        QLocale::setDefault(QLocale(language));
        EXPECT_EQ(readableFileSize(bytes).toStdString(), expected);
    }
    QLocale::setDefault(before);
}

TEST(Texts, countLabelDistinguishesNoneOneAndMany)
{
    const auto label = [](qint64 count) {
        return createCountLabel(count, "none", "%1 page", "%1 pages").toStdString();
    };
    EXPECT_EQ(label(0), "none");
    EXPECT_EQ(label(-1), "-1 page");
    EXPECT_EQ(label(2), "2 pages");
}

TEST(Texts, hexDigitsAndLigaturesAreConverted)
{
    EXPECT_EQ(fromHexToByteArray("0aFF"), QByteArray("\x0a\xff"));
    EXPECT_THROW(fromHexToByteArray("0aF"), FormatError);
    EXPECT_THROW(fromHexToByteArray("0 FF"), FormatError);
    EXPECT_EQ(expandLigature(QChar(0xFB03)), "ffi");
    EXPECT_EQ(expandLigature(u'œ'), "œ"); // a letter in French
}

TEST(Texts, emailAddressesAreValidated)
{
    const std::pair<QString, bool> cases[] = {
        {"a.b+c@example.org", true},
        {"A@B.C", true},
        {"Ann.O'Neil+pdf@mail.example-site.co", true},
        {"\"two words\"@example.org", true},
        {"\"a\\\"b\"@example.org", true},
        {"grün@bücher.example.", true},
        {"", false},
        {"ann", false},
        {"a@b", false},
        {"a..b@example.org", false},
        {".a@example.org", false},
        {"a b@example.org", false},
        {"a@-example.org", false},
        {"a@example.org1", false},
        {"a@example.1", false},
        {"a@example.org\n", false},
        {"a@example.org, b@example.org", false},
        {QString(20'000, 'a') + '@' + QString("a-").repeated(10'000), false},
    };
    for (const auto& [address, isValid] : cases)
        EXPECT_EQ(isValidEmailAddress(address), isValid) << address.left(50).toStdString();
}
