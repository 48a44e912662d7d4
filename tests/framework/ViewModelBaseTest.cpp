#include <framework/ViewModelBase.h>
#include <gtest/gtest.h>
#include <support/Await.h>

namespace {

class TestViewModel : public ViewModelBase {
public:
    TestViewModel(QString name, QStringList& log) : _name(std::move(name)), _log(log) { }

    int id() const override { return 38; }

    using ViewModelBase::addDependent;
    using ViewModelBase::setDependent;

    std::shared_ptr<IViewModel> child;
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

TEST(ViewModelBase, initialisesOnceAndBringsChildrenUpAndDownFirst)
{
    QStringList log;
    const auto owner = makeShared<TestViewModel>("owner", log);
    const auto child = makeShared<TestViewModel>("child", log);
    await(owner->addDependent(child));
    // Started all at once: they still run one after the other.
    const std::vector tasks{owner->activate(), owner->activate(), owner->deactivate(), owner->activate()};
    await(all(tasks));
    EXPECT_EQ(log,
        (QStringList{"child initialize", "child activate", "owner initialize", "owner activate", "child deactivate",
            "owner deactivate", "child activate", "owner activate"}));
    EXPECT_EQ(owner->activationCount(), 2);
    EXPECT_TRUE(child->isActive());
}
