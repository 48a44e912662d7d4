#include "ViewFixture.h"

#include <presentation/dialogs/PrintViewModel.h>
#include <support/FakePrintTask.h>

namespace {

using PrintViewTest = ViewTest;

} // namespace

TEST_F(PrintViewTest, previewShowsOnlyPagesThatWillBePrinted)
{
    const auto task = std::make_shared<FakePrintTask>();
    task->answer("Office", {"A4"});
    const auto dialog = makeShared<PrintViewModel>(task);
    dialog->setHasAllPages(false);
    dialog->setFromPage(2);
    dialog->setToPage(3);
    resize(900, 640);
    show(*dialog);
    view().forceActiveFocus();
    const auto place = [&] { return item("place").property("pageNumber").toInt(); };
    EXPECT_EQ(place(), 2);
    press("next");
    EXPECT_EQ(place(), 3);
    EXPECT_FALSE(item("next").isEnabled());
    // Simulates a page number that the user has entered.
    QMetaObject::invokeMethod(&item("place"), "pageChanged", Q_ARG(int, 1));
    EXPECT_EQ(place(), 2);
    press("next");
    press("previous");
    for (int i = 0; i < 2; ++i)
        QTest::keyClick(&desk().window, Qt::Key_Right);
    EXPECT_EQ(place(), 3);
    dialog->setToPage(2);
    EXPECT_EQ(place(), 2);
    takePictures();
    QTest::keyClick(&desk().window, Qt::Key_Return);
    EXPECT_NO_THROW(await(dialog->task()));
    hide();
    await(dialog->disposeAsync());
}

// While a message is shown, it replaces the view of the print dialog. Afterwards, the view is created again.
TEST_F(PrintViewTest, dialogKeepsItsStateAfterAMessage)
{
    const auto task = std::make_shared<FakePrintTask>();
    task->answer("Office", {"A4"});
    const auto dialog = makeShared<PrintViewModel>(task);
    resize(1200, 900);
    show(*dialog);
    press("next");
    press("more");
    hide();
    show(*dialog);
    EXPECT_EQ(item("place").property("pageNumber").toInt(), 2);
    EXPECT_TRUE(item("quality").isVisible());
    hide();
    dialog->commandCancel.execute();
    await(dialog->disposeAsync());
}

// In a low window, "more" scrolls to the additional options. The user can still scroll back to the other options.
TEST_F(PrintViewTest, allOptionsCanBeReachedInALowWindow)
{
    const auto task = std::make_shared<FakePrintTask>();
    task->answer("Office", {"A4"});
    const auto dialog = makeShared<PrintViewModel>(task);
    resize(640, 480);
    show(*dialog);
    press("more");
    press("annotations");
    EXPECT_FALSE(dialog->hasAnnotations());
    press("up"); // the first button with this name belongs to the number of copies
    EXPECT_EQ(dialog->copies(), 2);
    hide();
    dialog->commandCancel.execute();
    await(dialog->disposeAsync());
}
