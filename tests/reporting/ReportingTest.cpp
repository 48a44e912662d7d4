#include "Collector.h"

#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>
#include <QCoreApplication>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QTemporaryDir>
#include <QUrlQuery>
#include <reporting/AnalyticsService.h>
#include <reporting/CampaignService.h>
#include <reporting/CrashHandler.h>
#include <reporting/PrivateTexts.h>
#include <reporting/Reporting.h>
#include <support/Await.h>
#include <support/OrdinaryUser.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

int fillStack(int depth)
{
    volatile char room[1000] = {char(depth)};
    return depth == 0 ? 0 : fillStack(depth + 1) + room[0];
}

class ReportingTest : public testing::Test {
protected:
    static QJsonObject deployment(const QString& address)
    {
        return {{"Analytics", QJsonObject{{"Address", address}, {"TrackingId", "T-1"}}},
            {"Log", QJsonObject{{"Address", address}, {"AppSecret", "secret"}}},
            {"Campaign", QJsonObject{{"Address", address}, {"WriteKey", "key"}}}};
    }
    void begin(const Reporting& reporting) const { reporting.begin(folder.path(), installation); }

    // Returns the entries of all requests to this path: hits, log entries or messages.
    static QJsonArray entries(const Collector& collector, const char* path)
    {
        QJsonArray entries;
        for (const auto& [head, body] : collector.posts) {
            if (!head.startsWith(QByteArray("POST ") + path))
                continue;
            const QJsonObject json = QJsonDocument::fromJson(body).object();
            if (json.isEmpty())
                for (const QByteArray& hit : body.split('\n'))
                    entries.append(QString::fromUtf8(hit));
            for (const char* key : {"logs", "batch"})
                for (const auto& entry : json[QLatin1String(key)].toArray())
                    entries.append(entry);
        }
        return entries;
    }
    static QString field(const QJsonValue& hit, const char* name)
    {
        return QUrlQuery(hit.toString()).queryItemValue(name, QUrl::FullyDecoded);
    }

    const QTemporaryDir folder;
    const QUuid installation{"10000000-0000-4000-8000-000000000001"};
};

TEST_F(ReportingTest, reportsAreSentOnceWhenTheServiceIsAvailableAgain)
{
    quint16 port = 0;
    {
        const Collector down;
        port = down.port();
    }
    const QString address = QStringLiteral("http://127.0.0.1:%1").arg(port);
    {
        const Reporting reporting(deployment(address));
        begin(reporting);
        reporting.analytics()->startSession("ann");
        reporting.analytics()->setDimension(14, "005.002.014.");
        for (const char* label : {"1", "2", "Pen.2.1.#FF0000"})
            reporting.analytics()->trackEvent("Workspace", "Tool", label);
        await(reporting.flush());
    }
    const Collector collector(port);
    for (int start = 0; start < 2; ++start) {
        const Reporting reporting(deployment(address));
        begin(reporting);
        await(reporting.flush());
    }
    const auto hits = entries(collector, "/batch ");
    ASSERT_EQ(hits.size(), 3);
    EXPECT_EQ(field(hits[0], "sc"), "start");
    EXPECT_EQ(field(hits[1], "sc"), "");
    EXPECT_EQ(field(hits[2], "el"), "Pen.2.1.#FF0000");
    EXPECT_EQ(field(hits[2], "cd14"), "005.002.014.");
    EXPECT_EQ(field(hits[2], "uid"), "ann");
    EXPECT_EQ(field(hits[2], "cid"), installation.toString(QUuid::WithoutBraces));
}

TEST_F(ReportingTest, reportsAreSentEvenIfTheirFileCannotBeOpened)
{
    ASSERT_TRUE(QDir(folder.path()).mkpath("Reports/Usage")); // a folder instead of the file
    const Collector collector;
    const Reporting reporting(deployment(collector.address()));
    begin(reporting);
    reporting.analytics()->trackScreen("Start");
    await(reporting.flush());
    EXPECT_EQ(entries(collector, "/batch ").size(), 1);
}

TEST_F(ReportingTest, rejectedReportsDoNotBlockOthers)
{
    Collector collector;
    const Reporting reporting(deployment(collector.address()));
    begin(reporting);
    for (const char* status : {"400 Bad Request", "302 Found", "503 Service Unavailable", "200 OK"}) {
        collector.status = status;
        reporting.analytics()->trackScreen(status);
        await(reporting.flush());
    }
    const auto hits = entries(collector, "/batch ");
    QStringList screens;
    for (const auto& hit : hits)
        screens << field(hit, "cd").left(3);
    EXPECT_EQ(screens.join(' '), "400 302 302 503 302 503 200");
}

TEST_F(ReportingTest, warningsAreSentWithoutFileNames)
{
    Collector collector;
    const Reporting reporting(deployment(collector.address()));
    Logger::write(SeverityLevel::Information, QStringLiteral("nothing special"));
    Logger::write(SeverityLevel::Warning, QStringLiteral("'/media/usb/Divorce.pdf' is not a file."),
        LogProperties{{"Place", "/media/usb"}});
    begin(reporting); // messages that were logged earlier must be sent as well
    await(reporting.flush());

    const auto logs = entries(collector, "/logs?Api-Version=1.0.0 ");
    ASSERT_EQ(logs.size(), 1);
    EXPECT_TRUE(logs[0][u"name"].toString().endsWith("… is not a file."));
    EXPECT_EQ(logs[0][u"properties"], (QJsonObject{{"SeverityLevel", "Warning"}, {"Place", "…"}}));
    const auto hits = entries(collector, "/batch ");
    ASSERT_EQ(hits.size(), 1);
    EXPECT_TRUE(field(hits[0], "exd").endsWith("… is not a file."));
    EXPECT_EQ(field(hits[0], "exf"), "0");
    for (const auto& post : collector.posts)
        EXPECT_FALSE(post.body.contains("Divorce"));
}

TEST(PrivateTexts, pathsQuotationsAndTitlesAreRemoved)
{
    const std::pair<const char*, const char*> cases[] = {
        {"Cannot read '/home/ann/Ann's 2.pdf': no access", "Cannot read …: no access"},
        {"It doesn't work, can't it?", "It doesn't work, can't it?"},
        {"Cannot open /home/ann/My letters/a.pdf now", "Cannot open …"},
        {"No access to file:///home/ann/a.pdf", "No access to …"},
        {"No access to dav://example.org/a.pdf", "No access to …"},
        {"“a.pdf” is missing", "… is missing"},
        {"Die Datei „a.pdf“ oder »b.pdf« fehlt.", "Die Datei … fehlt."},
        {"»a.pdf« fehlt.", "… fehlt."},
        {"importing pages from Title:Ann with Bob vs Zoë with 3 pages.", "importing pages from Title:… with 3 pages."},
        {"5 of 7 and/or 8 - File.cpp - Line:7", "5 of 7 and/or 8 - File.cpp - Line:7"},
    };
    for (const auto& [line, expected] : cases)
        EXPECT_EQ(withoutPrivateTexts(QString::fromUtf8(line)), QString::fromUtf8(expected));
}

TEST_F(ReportingTest, crashIsReportedOnceAfterTheNextStart)
{
    constexpr auto folderOfParent = "QUILLMARK_TEST_FOLDER";
    Collector collector;
    if (qEnvironmentVariableIsSet(folderOfParent)) {
        const Reporting reporting(deployment(collector.address()));
        reporting.begin(qEnvironmentVariable(folderOfParent), installation);
        runOnPool([] { fillStack(1); }); // crashes on a thread of the pool, because documents are read there
        ::pause();
    }
    const pid_t child = ::fork();
    if (child == 0) {
        qputenv(folderOfParent, folder.path().toUtf8());
        qputenv("ASAN_OPTIONS", "use_sigaltstack=0");
        const QByteArray program = QCoreApplication::applicationFilePath().toUtf8();
        const char* const test = testing::UnitTest::GetInstance()->current_test_info()->name();
        const QByteArray filter = QByteArray("--gtest_filter=ReportingTest.") + test;
        ::execl(program.constData(), program.constData(), filter.constData(), nullptr);
        ::_exit(1);
    }
    int result = 0;
    ::waitpid(child, &result, 0);
    EXPECT_TRUE(WIFSIGNALED(result) && WTERMSIG(result) == SIGSEGV);

    for (int start = 0; start < 2; ++start) {
        const Reporting reporting(deployment(collector.address()));
        begin(reporting);
        await(reporting.flush());
    }
    const auto logs = entries(collector, "/logs?Api-Version=1.0.0 ");
    ASSERT_EQ(logs.size(), 1);
    EXPECT_EQ(logs[0][u"type"], "managedError");
    const QString text = logs[0][u"exception"][u"stackTrace"].toString();
    EXPECT_TRUE(text.startsWith("Signal 11\nreporting_tests(") && text.count('\n') > 3) << text.toStdString();
    EXPECT_FALSE(text.contains('/')) << text.toStdString(); // a path may contain the name of the user
}

TEST_F(ReportingTest, crashIsNotReportedWhileItsFileIsReadOnly)
{
    QFile file(folder.filePath("Crash"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("Signal 11") > 0);
    file.close();
    std::filesystem::permissions(folder.path().toStdString(), std::filesystem::perms(0755));
    std::filesystem::permissions(file.fileName().toStdString(), std::filesystem::perms(0444));
    {
        const OrdinaryUser user;
        EXPECT_EQ(handleCrashes(file.fileName()), "");
    }
    std::filesystem::permissions(file.fileName().toStdString(), std::filesystem::perms(0644));
    EXPECT_EQ(handleCrashes(file.fileName()), "Signal 11");
    EXPECT_EQ(handleCrashes(file.fileName()), "");
}

TEST_F(ReportingTest, userAndSubscriptionAreSentToTheMailingService)
{
    Collector collector;
    const Reporting reporting(deployment(collector.address()));
    begin(reporting);
    const auto service = reporting.campaign();
    CampaignUserInfo info;
    info.email = "ann@example.org";
    info.company = "Pins";
    info.isActivePen = true;
    await(service->identifyUser("id", info, true));
    await(service->unsubscribeUser("id"));
    await(service->aliasUser("new", "old"));
    EXPECT_THROW(await(service->subscribeUser(" ")), ArgumentError);
    await(reporting.flush());

    const auto messages = entries(collector, "/v1/batch ");
    ASSERT_EQ(messages.size(), 4);
    EXPECT_TRUE(collector.posts[0].head.contains(": Basic " + QByteArray("key:").toBase64()));
    EXPECT_EQ(messages[0][u"type"], "identify");
    EXPECT_EQ(messages[0][u"traits"],
        (QJsonObject{{"email", "ann@example.org"}, {"company", "Pins"}, {"pdfActivePen", "Yes"},
            {"pdfCompletedWalkthrough", "No"}}));
    const QJsonArray tags{"quillmark pdf", "quillmark-pdf-news", "quillmark-news", "quillmark-pdf-onboarding"};
    const QJsonObject vero{{"tags", QJsonObject{{"action", "add"}, {"values", tags}}}};
    EXPECT_EQ(messages[0][u"integrations"], (QJsonObject{{"All", true}, {"Vero", vero}}));
    EXPECT_EQ(messages[0][u"context"].toObject().keys(), QStringList{"app"});
    EXPECT_EQ(messages[1][u"event"], "QuillmarkPDF.UserTracked");
    EXPECT_EQ(messages[1][u"properties"], (QJsonObject{{"email", "ann@example.org"}}));
    EXPECT_EQ(messages[2][u"event"], "Unsubscribe");
    EXPECT_EQ(messages[3][u"previousId"], "old");
    EXPECT_EQ(messages[3][u"userId"], "new");
    EXPECT_FALSE(messages[3].toObject().contains(u"context"));
}

TEST_F(ReportingTest, withoutASecureAddressThereIsNoClientAndNoFile)
{
    for (const char* address : {"", "http://example.org", "ftp://127.0.0.1", "https://"}) {
        const Reporting reporting(deployment(address));
        begin(reporting);
        EXPECT_FALSE(reporting.analytics() || reporting.campaign() || Logger::hasServices()) << address;
        EXPECT_TRUE(QDir(folder.path()).isEmpty()) << address;
    }
}

} // namespace
