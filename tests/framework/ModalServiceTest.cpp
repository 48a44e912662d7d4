#include <framework/ModalService.h>
#include <framework/ViewModelBase.h>
#include <gtest/gtest.h>
#include <support/Await.h>

namespace {

class TestDialog : public ViewModelBase, public IDialogOperation {
public:
    Task<> task() const override { return answer.task(); }

    TaskSource<> answer;
};

} // namespace

TEST(ModalService, onlyOneDialogIsShownAtATime)
{
    const auto service = std::make_shared<ModalService>();
    const auto a = makeShared<TestDialog>();
    const auto b = makeShared<TestDialog>();
    const auto c = makeShared<TestDialog>();
    std::vector<IDialogOperation*> shown;
    const auto subscription = service->current().changed.subscribe(
        [&](auto*, const auto&, const auto& dialog) { shown.push_back(dialog.get()); });

    const auto taskA = service->enqueue(a);
    const auto taskB = service->enqueue(b);
    const auto taskC = service->push(c);
    c->answer.complete();
    await(taskC);
    EXPECT_FALSE(taskA.isDone());
    a->answer.fail(std::make_exception_ptr(Error("a")));
    EXPECT_THROW(await(taskA), Error);
    EXPECT_FALSE(taskB.isDone());
    b->answer.complete();
    await(taskB);
    EXPECT_EQ(shown, (std::vector<IDialogOperation*>{a.get(), c.get(), a.get(), b.get(), nullptr}));
}

TEST(ModalService, dialogThatFinishesWhileHiddenIsNeverShown)
{
    const auto service = std::make_shared<ModalService>();
    const auto first = makeShared<TestDialog>();
    const auto second = makeShared<TestDialog>();
    const auto taskOfFirst = service->enqueue(first);
    const auto taskOfSecond = service->enqueue(second);
    second->answer.complete();
    await(taskOfSecond);
    EXPECT_EQ(service->current().value(), first);
    first->answer.complete();
    await(taskOfFirst);
    EXPECT_EQ(service->current().value(), nullptr);
}
