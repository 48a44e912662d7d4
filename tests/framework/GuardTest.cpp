#include <framework/Guard.h>
#include <gtest/gtest.h>
#include <limits>
#include <QThread>
#include <thread>

TEST(Guard, errorContainsNameAndValueOfTheArgument)
{
    try {
        Guard::isBetween(1.5, 0.0, 1.0, "value");
        FAIL();
    } catch (const ArgumentOutOfRangeError& error) {
        EXPECT_EQ(error.message(), "Must be between 0 and 1");
        EXPECT_EQ(error.name(), "value");
        EXPECT_EQ(error.value(), "1.5");
    }
    EXPECT_NO_THROW(Guard::isBetween(1.0, 0.0, 1.0, "value"));
}

TEST(Guard, nanFailsRangeChecksButNotSignChecks)
{
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    EXPECT_THROW(Guard::isBetween(nan, 0.0, 1.0, "value"), ArgumentOutOfRangeError);
    EXPECT_THROW(Guard::isGreaterThanOrEqualTo(nan, 0.0, "value"), ArgumentOutOfRangeError);
    EXPECT_NO_THROW(Guard::isPositive(nan, "value"));
    EXPECT_NO_THROW(Guard::isNotNegative(nan, "value"));
}

TEST(Guard, nullTextIsReportedAsMissing)
{
    EXPECT_THROW(Guard::isNotNullOrEmpty(QString(), "text"), MissingArgumentError);
    EXPECT_THROW(Guard::isNotNullOrWhiteSpace(" ", "text"), ArgumentError);
    EXPECT_NO_THROW(Guard::isNotNullOrEmpty(" ", "text"));
}

TEST(Guard, threadChecksFailOnTheWrongThread)
{
    EXPECT_NO_THROW(Guard::isUIThread());
    EXPECT_THROW(Guard::isBackgroundThread(), InvalidOperationError);
    std::thread([] {
        EXPECT_NO_THROW(Guard::isBackgroundThread());
        EXPECT_THROW(Guard::isUIThread(), InvalidOperationError);
    }).join();
}
