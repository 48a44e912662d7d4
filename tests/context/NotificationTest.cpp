#include <support/ProgramFixture.h>

namespace {

// Presses the first button of every dialog, but cancels dialogs that have a cancel button.
class FakeDialogService : public IDialogService {
public:
    explicit FakeDialogService(std::vector<QString>& shown) : _shown(shown) { }

    Task<> send(QString title, QString message) override { return send(title, message, "Close"); }
    Task<> send(QString title, QString message, QString dismissLabel) override
    {
        note({title, message, dismissLabel});
        return completedTask();
    }
    Task<std::shared_ptr<DialogOption>> send(
        QString, QString, std::vector<std::shared_ptr<DialogOption>> options) override
    {
        co_return options.front();
    }
    Task<bool> confirm(QString title, QString message, QString acceptLabel, QString rejectLabel, Enter) override
    {
        note({title, message, acceptLabel, rejectLabel});
        co_return true;
    }
    Task<std::optional<bool>> confirm(
        QString title, QString message, QString acceptLabel, QString rejectLabel, QString cancelLabel, Enter) override
    {
        note({title, message, acceptLabel, rejectLabel, cancelLabel});
        co_return std::nullopt;
    }

private:
    void note(const QStringList& texts)
    {
        EXPECT_TRUE(isOnUiThread());
        _shown.push_back(texts.join('|'));
    }

    std::vector<QString>& _shown;
};

class NotificationTest : public ProgramTest {
protected:
    NotificationTest()
    {
        auto services = this->services();
        services.dialogServiceFactory = [this] { return std::make_shared<FakeDialogService>(dialogs); };
        start(std::move(services));
    }

    std::vector<QString> dialogs;
};

} // namespace

TEST_F(NotificationTest, verboseAlertsAreNotifications)
{
    INotification& notifications = context().notifications();
    notifications.notify("Saved");
    notifications.notify("a.pdf", "Saved", {}, false);
    await(notifications.alert("a.pdf", "Saved", SeverityLevel::Verbose));
    EXPECT_EQ(toasts->shown,
        (std::vector<QString>{"|Saved|short|silent", "a.pdf|Saved|long|silent", "a.pdf|Saved|short|loud"}));
    EXPECT_TRUE(dialogs.empty());

    bool isOpened = false;
    notifications.notify("Saved", [&] { isOpened = isOnUiThread(); });
    runOnPool(toasts->activate);
    EXPECT_TRUE(waitUntil([&] { return isOpened; }));
}

TEST_F(NotificationTest, confirmShowsDialogOnUiThread)
{
    INotification& notifications = context().notifications();
    await(notifications.alert("a.pdf", "Not saved", SeverityLevel::Error));
    EXPECT_TRUE(await(notifications.confirm("a.pdf", "Close?")));
    const auto askFromPool = [](INotification& user) -> Task<int> {
        co_await toPool();
        co_return co_await user.confirm("a.pdf", "Save?", "Save", "Discard", "Cancel", 1, 2, 3);
    };
    EXPECT_EQ(await(askFromPool(notifications)), 3);
    EXPECT_EQ(dialogs,
        (std::vector<QString>{"a.pdf|Not saved|OK", "a.pdf|Close?|Yes|No", "a.pdf|Save?|Save|Discard|Cancel"}));
}

TEST_F(NotificationTest, everyToolHasAName)
{
    const ITranslation& translation = context().translation();
    for (const auto& tool : context().tools().getTools())
        EXPECT_FALSE(translation.get(tool->type).isEmpty());
    EXPECT_EQ(translation.get(PageOverlayMode::GridLightBlueOneEighthInch), "Graph paper 1/8\"");
    EXPECT_THROW(translation.get(ToolType(6)), ArgumentOutOfRangeError);
}
