#include <framework/ViewModelBase.h>
#include <gtest/gtest.h>
#include <support/Await.h>

namespace {

class TestViewModel : public ViewModelBase {
    Q_OBJECT
    DEPENDENT_PROPERTY(TestViewModel, child, setChild)

public:
    TestViewModel(QString name, QStringList& log) : _name(std::move(name)), _log(log) { }

    int id() const override { return 38; }

    using ViewModelBase::addDependent;

    QString failingHook;

protected:
    Task<> onInitialize() override { return record("initialize"); }
    Task<> onActivate() override { return record("activate"); }
    Task<> onDeactivate() override { return record("deactivate"); }
    Task<> onDispose() override { return record("dispose"); }

private:
    Task<> record(QString hook)
    {
        _log += _name + " " + hook;
        co_await toPool();
        co_await toUi();
        if (hook == failingHook)
            throw Error(_name + " " + hook);
    }

    QString _name;
    QStringList& _log;
};

} // namespace

TEST(ViewModelBase, childrenAreActivatedAndDeactivatedBeforeTheirParent)
{
    QStringList log;
    const auto owner = makeShared<TestViewModel>("owner", log);
    const auto child = makeShared<TestViewModel>("child", log);
    await(owner->addDependent(child));
    // Concurrent calls are executed one after the other.
    const std::vector tasks{owner->activate(), owner->activate(), owner->deactivate(), owner->activate()};
    await(all(tasks));
    EXPECT_EQ(log,
        (QStringList{"child initialize", "child activate", "owner initialize", "owner activate", "child deactivate",
            "owner deactivate", "child activate", "owner activate"}));
    EXPECT_EQ(owner->activationCount(), 2);
    EXPECT_TRUE(child->isActive());
}

TEST(ViewModelBase, failuresDoNotPreventDisposingTheRest)
{
    QStringList log;
    const auto owner = makeShared<TestViewModel>("owner", log);
    const auto child = makeShared<TestViewModel>("child", log);
    await(owner->addDependent(child));
    await(owner->activate());
    log.clear();
    child->failingHook = "dispose";
    owner->failingHook = "deactivate";
    try {
        await(owner->disposeAsync());
        ADD_FAILURE() << "No failure was thrown.";
    } catch (const Error& error) {
        EXPECT_EQ(error.message(), "child dispose");
    }
    EXPECT_EQ(log, (QStringList{"child deactivate", "child dispose", "owner deactivate", "owner dispose"}));
    EXPECT_FALSE(owner->isActive());

    await(owner->disposeAsync());
    await(owner->deactivate());
    EXPECT_EQ(log.size(), 4);
    try {
        await(owner->activate());
        ADD_FAILURE() << "A disposed view model was activated.";
    } catch (const InvalidOperationError& error) {
        EXPECT_EQ(error.message(), "Cannot activate a disposed view model - id:38.");
    }
}

TEST(ViewModelBase, replacedChildIsDeactivatedAndItsFailureReported)
{
    std::vector<QString> reported;
    setFailureHandler([&](const auto& failure, const auto&) { reported.push_back(failureText(failure)); });
    QStringList log;
    const auto owner = makeShared<TestViewModel>("owner", log);
    const auto first = makeShared<TestViewModel>("first", log);
    const auto second = makeShared<TestViewModel>("second", log);
    await(owner->activate());
    EXPECT_TRUE(owner->setChild(first));
    ASSERT_TRUE(waitUntil([&] { return log.endsWith("first activate"); }));
    first->failingHook = "deactivate";
    EXPECT_TRUE(owner->setChild(second));
    EXPECT_FALSE(owner->setChild(second));
    EXPECT_TRUE(waitUntil([&] { return log.contains("second activate") && !reported.empty(); }));
    setFailureHandler(nullptr);
    EXPECT_EQ(reported, (std::vector<QString>{"first deactivate"}));
    EXPECT_FALSE(first->isActive() || first->isDisposed());
}

#include "ViewModelBaseTest.moc"
