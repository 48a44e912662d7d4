#include <support/ProgramFixture.h>

namespace {

class SettingsTest : public ProgramTest {
protected:
    ISettings& settings() { return context().settings(); }
};

} // namespace

TEST_F(SettingsTest, storeKeepsValueTypes)
{
    const QString file = path("data/Store.json");
    QDir().mkpath(path("data"));
    const std::map<QString, SettingValue> values{{"bool", true}, {"int", -7}, {"uint", 4294967295U},
        {"byte", quint8(7)}, {"text", QString("ä\"")}, {"guid", QUuid("10000000-0000-4000-8000-000000000001")}};
    const auto store = SettingsStore::open(file);
    for (const auto& [key, value] : values)
        store->set(key, value);
    await(store->save());

    const auto reopened = SettingsStore::open(file);
    for (const auto& [key, value] : values) {
        std::visit(
            [&]<class T>(const T& expected) {
                const T* actual = reopened->find<T>(key);
                EXPECT_TRUE(actual && *actual == expected) << key.toStdString();
            },
            value);
    }
    EXPECT_FALSE(reopened->find<quint32>("byte"));

    write("data/Store.json", "{\"bool\":");
    EXPECT_FALSE(SettingsStore::open(file)->contains("bool"));
    EXPECT_EQ(read("data/Store.json.malformed"), "{\"bool\":");
}

TEST_F(SettingsTest, roamingSettingsCanBeTurnedOff)
{
    start();
    settings().isMetric.set(true);
    settings().defaultBlankTitle.set("Mine");
    settings().timesLaunched.set(7);
    EXPECT_TRUE(settings().hasValue("IsMetric", false));
    EXPECT_FALSE(settings().hasValue("IsMetric", true));
    EXPECT_TRUE(settings().hasValue("TimesLaunched", true));

    settings().useRoamingSettings.set(false);
    EXPECT_EQ(settings().defaultBlankTitle.value(), "New Document");
    settings().useRoamingSettings.set(true);
    EXPECT_EQ(settings().defaultBlankTitle.value(), "Mine");

    start();
    EXPECT_TRUE(settings().isMetric.value());
    EXPECT_EQ(settings().timesLaunched.value(), 8);
}

TEST_F(SettingsTest, aValueOfAnotherTypeIsReplacedByTheDefault)
{
    start();
    settings().setValue("DefaultBlankPageType", 5, false);
    EXPECT_EQ(settings().defaultBlankPageType.value(), PageType::A0);
    EXPECT_EQ(settings().getValue("DefaultBlankPageType", quint8(99), false), 1);
}

TEST_F(SettingsTest, keepsEnumeratorsOfLaterVersions)
{
    start();
    settings().setValue("DefaultPresentationMode", 99, false);
    start();
    EXPECT_EQ(settings().defaultDocLayoutMode.value(), DocLayoutMode::SingleContinuous);
    start();
    EXPECT_EQ(settings().getValue("DefaultPresentationMode", 1, false), 99);
}

TEST_F(SettingsTest, resetRemovesMostSettings)
{
    start();
    const QUuid id = settings().applicationId();
    settings().setUserFirstName("Ann");
    settings().timesLaunched.set(7);
    settings().isInkSmoothing.set(false);
    settings().setValue("UserEmailAddress", QString("ann@example.org"), false);
    await(context().reset());
    EXPECT_FALSE(settings().useRoamingSettings.value());
    EXPECT_EQ(settings().currentAuthor(), "");
    EXPECT_EQ(settings().timesLaunched.value(), 0);
    EXPECT_FALSE(settings().isInkSmoothing.value());
    settings().useRoamingSettings.set(true);
    EXPECT_FALSE(settings().hasValue("UserEmailAddress", false));
    EXPECT_EQ(settings().applicationId(), id);
}

TEST_F(SettingsTest, splitsAuthorOfEarlierVersion)
{
    const std::tuple<QString, QString, QString, bool> cases[] = {
        {" Ann  Mary Smith ", "Ann", "Mary Smith", false},
        {"Ann", "Ann", "Before", false},
        {"  ", "First", "Before", true},
    };
    for (const auto& [author, firstName, lastName, isKept] : cases) {
        start();
        settings().setUserFirstName("First");
        settings().setUserLastName(" Before ");
        settings().setValue("Author", author, true);
        start();
        EXPECT_EQ(settings().userFirstName(), firstName);
        EXPECT_EQ(settings().userLastName(), lastName);
        EXPECT_EQ(settings().currentAuthor(), firstName + ' ' + lastName);
        EXPECT_EQ(settings().hasValue("Author", true), isKept);
    }
}
