#include <services/ICampaignService.h>
#include <support/ProgramFixture.h>

namespace {

class FakeCampaignService : public ICampaignService {
public:
    std::vector<QString> calls;
    int count = 0;
    bool isDiskFull = false;

    Task<> identifyUser(QString, CampaignUserInfo info, bool doAddTags) override
    {
        return note("identify " + info.email + ' ' + info.firstName + (doAddTags ? " new" : ""));
    }
    Task<> aliasUser(QString, QString) override { return note("alias"); }
    Task<> subscribeUser(QString) override { return note("subscribe"); }
    Task<> unsubscribeUser(QString) override { return note("unsubscribe"); }

private:
    Task<> note(QString call)
    {
        if (isDiskFull)
            throw StorageError("No space left on device");
        calls.push_back(call);
        ++count;
        co_return;
    }
};

class AnalyticsTest : public ProgramTest {
protected:
    const std::shared_ptr<FakeCampaignService> campaigns = std::make_shared<FakeCampaignService>();

    AppContext& startWithCampaign()
    {
        auto services = this->services();
        services.campaignService = campaigns;
        campaigns->calls.clear();
        campaigns->count = 0;
        return start(std::move(services));
    }
};

} // namespace

TEST_F(AnalyticsTest, sessionStartsWithDeviceAndVersion)
{
    auto services = this->services();
    services.isBeta = true;
    services.isPreInstalled = true;
    start(std::move(services)).analytics().trackDocumentOpen(FileOpenMethod::RecentFile);
    stop();
    auto& calls = analytics->calls;
    // Dimension 5 is the version of the operating system, which differs between computers.
    std::erase_if(calls, [](const QString& call) { return call.startsWith("5="); });
    const std::vector<QString> expected{"1=Maker Tablet", "13=True", "7=PreInstalled", "11=5.2.14", "14=005.002.014.",
        "start", "Workspace|Tool.SelectionChanged|Pen.2.1.#000000", "Document|Open|RecentFile", "App|Suspending|",
        "flush"};
    EXPECT_EQ(calls, expected);
}

TEST_F(AnalyticsTest, sessionStartsWithoutDeviceDetails)
{
    analytics->refusedDimension = 1;
    start();
    EXPECT_EQ(analytics->calls,
        (std::vector<QString>{"14=005.002.014.", "start", "Workspace|Tool.SelectionChanged|Pen.2.1.#000000"}));
}

TEST_F(AnalyticsTest, reportsOnlyPropertiesThatTheToolUses)
{
    start();
    const std::tuple<ToolType, const char*> cases[] = {
        {ToolType::Pen2, "Pen.2.5.0.4.#FF0000"},
        {ToolType::Eraser, "Eraser.2.5"},
        {ToolType::ShapeRectangleCloud, "ShapeRectangleCloud.2.5.0.4.#FF0000"},
        {ToolType::TextUnderline, "TextReview.TextUnderline.0.4.#FF0000"},
        {ToolType::TextReviewEraser, "TextReview.Eraser"},
        {ToolType::GroupSelect, "GroupSelect"},
    };
    for (const auto& [type, label] : cases) {
        context().analytics().trackToolSelection(Tool::createNew(type, 0.4F, 2.5F, 0x80FF0000));
        EXPECT_EQ(analytics->calls.back(), "Workspace|Tool.SelectionChanged|" + QString(label));
    }
    const auto count = analytics->calls.size();
    context().analytics().trackToolSelection(Tool::createNew(ToolType(6), 1, 1, 0));
    EXPECT_EQ(analytics->calls.size(), count);
}

TEST_F(AnalyticsTest, updatesMailingListWhenUserDetailsChange)
{
    const auto update = [&](int expectedCalls) {
        context().campaign().triggerUpdateCampaign();
        EXPECT_TRUE(waitUntil([&] { return campaigns->count == expectedCalls; }));
    };
    startWithCampaign();
    context().settings().userEmail.set("Ann@Example.org");
    context().settings().setUserFirstName("Ann");
    context().settings().userIsSubscribedChanged.set(false);
    update(2);
    EXPECT_EQ(campaigns->calls, (std::vector<QString>{"identify Ann@Example.org Ann new", "subscribe"}));
    const QString userId = context().settings().campaignSubscriptionId.value();
    EXPECT_EQ(userId, "b65e220b8b2226108a4e322e2f1d7654d2b75c5986d43ae1f89a4588639a98e2"); // hash of "ann-example-org"

    // A second change within seconds is delayed, but is still sent before the program ends.
    context().settings().setUserFirstName("Anna");
    context().campaign().triggerUpdateCampaign();
    EXPECT_EQ(campaigns->count, 2);
    stop();
    ASSERT_EQ(campaigns->count, 3);
    EXPECT_EQ(campaigns->calls.back(), "identify Ann@Example.org Anna");

    startWithCampaign();
    context().settings().setUserFirstName("Ann");
    context().settings().userEmail.set("ann@example.org");
    update(1);
    EXPECT_EQ(campaigns->calls, std::vector<QString>{"identify ann@example.org Ann"});
    EXPECT_EQ(context().settings().campaignSubscriptionId.value(), userId);

    startWithCampaign();
    context().settings().userIsSubscribed.set(false);
    context().settings().userIsSubscribedChanged.set(true);
    update(2);
    EXPECT_EQ(campaigns->calls, (std::vector<QString>{"identify ann@example.org Ann", "unsubscribe"}));
    EXPECT_FALSE(context().settings().userIsSubscribedChanged.value());

    startWithCampaign();
    context().settings().userEmail.set("ann"); // mistyped address of a user who wants no more mails
    context().settings().userIsSubscribedChanged.set(true);
    update(1);
    EXPECT_EQ(campaigns->calls, std::vector<QString>{"unsubscribe"});
    EXPECT_EQ(context().settings().campaignSubscriptionId.value(), userId);
}

TEST_F(AnalyticsTest, repeatsFailedMailingListUpdate)
{
    start(); // without a mailing list service
    context().settings().userEmail.set("ann@example.org");
    context().campaign().triggerUpdateCampaign();
    EXPECT_EQ(context().settings().campaignSubscriptionId.value(), "");

    campaigns->isDiskFull = true;
    startWithCampaign().campaign().triggerUpdateCampaign();
    stop();
    campaigns->isDiskFull = false;
    startWithCampaign().campaign().triggerUpdateCampaign();
    stop();
    EXPECT_EQ(campaigns->calls, (std::vector<QString>{"identify ann@example.org  new", "subscribe"}));
}
