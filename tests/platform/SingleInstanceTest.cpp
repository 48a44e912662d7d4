#include "SessionBus.h"

#include <gtest/gtest.h>
#include <platform/SingleInstance.h>
#include <QTemporaryDir>
#include <support/Await.h>
#include <thread>

namespace {

// Starts the program twice in one process, with a separate connection for each start.
class SingleInstanceTest : public testing::TestWithParam<bool> {
protected:
    SingleInstanceTest()
    {
        qputenv("XDG_RUNTIME_DIR", _runtimeFolder.path().toUtf8());
        if (GetParam())
            _bus.emplace();
    }
    ~SingleInstanceTest() override
    {
        for (const char* name : {"first", "second"})
            QDBusConnection::disconnectFromBus(name);
        qunsetenv("XDG_RUNTIME_DIR");
    }

    std::unique_ptr<SingleInstance> start(const QString& name) const
    {
        if (!GetParam())
            return std::make_unique<SingleInstance>(QDBusConnection("none"));
        const auto address = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS");
        return std::make_unique<SingleInstance>(QDBusConnection::connectToBus(address, name));
    }

private:
    QTemporaryDir _runtimeFolder;
    std::optional<SessionBus> _bus;
};

} // namespace

TEST_P(SingleInstanceTest, laterStartsForwardTheirRequestsToTheFirstInstance)
{
    auto first = start("first");
    ASSERT_TRUE(first->tryBecomeFirst());
    const auto second = start("second");
    ASSERT_FALSE(second->tryBecomeFirst());

    std::vector<StartRequest> requests;
    const auto note = [&](const StartRequest& request) { requests.push_back(request); };
    await(second->forwardRequest({.files = {"/a b/50%#ü.pdf", "/c.pdf"}, .activationToken = "token"}));
    EXPECT_TRUE(requests.empty()); // the first instance is still starting
    first->serve(note);
    await(second->forwardRequest({.tile = "key"}));
    await(second->forwardRequest({}));
    await(second->forwardRequest({.files = {"/d.pdf"}, .areShared = true}));
    await(second->forwardRequest({.action = "CreateMultiPage", .texts = {"US Letter", "3"}}));

    ASSERT_EQ(requests.size(), 5);
    EXPECT_EQ(requests[0].files, QStringList({"/a b/50%#ü.pdf", "/c.pdf"}));
    EXPECT_EQ(requests[0].activationToken, "token");
    EXPECT_EQ(requests[1].tile, "key");
    EXPECT_TRUE(requests[2].files.isEmpty() && requests[2].tile.isEmpty());
    EXPECT_TRUE(requests[3].areShared);
    EXPECT_EQ(requests[3].files, QStringList("/d.pdf"));
    EXPECT_EQ(requests[4].action, "CreateMultiPage");
    EXPECT_EQ(requests[4].texts, QStringList({"US Letter", "3"}));

    first.reset();
    // The first instance has just ended, so the second one takes its place.
    EXPECT_FALSE(await(second->forwardRequest({})));
}

TEST_P(SingleInstanceTest, laterStartTakesOverIfTheFirstInstanceIsEnding)
{
    auto first = start("first");
    ASSERT_TRUE(first->tryBecomeFirst());
    const auto second = start("second");
    ASSERT_FALSE(second->tryBecomeFirst());
    // Simulates a first instance that no longer handles requests, but still owns its name on the bus.
    QDBusConnection("first").unregisterObject("/org/quillmark/Quillmark");

    const auto forwarding = second->forwardRequest({});
    std::this_thread::sleep_for(std::chrono::milliseconds(50)); // the request has arrived, but nothing reads it
    EXPECT_FALSE(GetParam() && waitUntil([&] { return forwarding.isDone(); }, 100));
    first.reset();
    EXPECT_FALSE(await(forwarding));
}

INSTANTIATE_TEST_SUITE_P(
    , SingleInstanceTest, testing::Bool(), [](const auto& test) { return test.param ? "onTheBus" : "withoutBus"; });
