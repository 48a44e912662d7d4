#include <framework/DebugAnalyticsService.h>
#include <gtest/gtest.h>

#include <QStringList>

namespace {

QStringList printed;

} // namespace

TEST(DebugAnalyticsService, printsOneLineForEachReport)
{
    using namespace std::chrono_literals;
    printed.clear();
    const auto previous =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& m) { printed << m; });

    DebugAnalyticsService service(true, SeverityLevel::Warning);
    service.setDimension(2, "%1");
    service.trackEvent("Tools", "Pen", {});
    service.trackTiming("Files", "Open", 1500ms, "big");
    service.write(SeverityLevel::Information, "below its level", {}, std::source_location::current());
    service.isEnabled = false;
    service.endSession();
    qInstallMessageHandler(previous);

    EXPECT_EQ(printed,
        (QStringList{
            "SetDimension [2] = \"%1\"", "TrackEvent: Tools / Pen", "TrackTiming: Files / Open / 1500ms / big"}));
}
