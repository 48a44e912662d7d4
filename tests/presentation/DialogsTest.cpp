#include <presentation/dialogs/BookmarkFormViewModel.h>
#include <presentation/dialogs/PasswordPromptFormViewModel.h>
#include <presentation/dialogs/PrintViewModel.h>
#include <presentation/dialogs/TextEntryViewModel.h>
#include <presentation/dialogs/ViewportFormViewModel.h>
#include <support/FakePrintTask.h>
#include <support/PresentationFixture.h>

TEST(DialogsTest, theFirstAnswerEndsADialog)
{
    const auto dialog = makeShared<TextEntryViewModel>();
    dialog->setText("  ");
    dialog->commandSubmit.execute();
    EXPECT_FALSE(dialog->task().isDone());
    dialog->setText("a note");
    dialog->commandSubmit.execute();
    dialog->commandCancel.execute();
    dialog->setText("another");
    EXPECT_FALSE(dialog->commandSubmit.isEnabled());
    EXPECT_NO_THROW(await(dialog->task()));
}

TEST(DialogsTest, deletingEndsTheDialog)
{
    TextEntryViewModel::Options options;
    options.canDelete = true;
    const auto dialog = makeShared<TextEntryViewModel>(options);
    dialog->commandDelete.execute();
    EXPECT_NO_THROW(await(dialog->task()));
    EXPECT_TRUE(dialog->isDeleted());
}

TEST(DialogsTest, aScaleNeedsTwoLengths)
{
    const auto dialog = makeShared<ViewportFormViewModel>(true);
    EXPECT_EQ(dialog->fromUnit(), LengthUnit::Millimeters);
    EXPECT_EQ(dialog->toUnit(), LengthUnit::Meters);
    for (const double wrong : {0.0, -1.0, std::numeric_limits<double>::infinity(), std::nan("")}) {
        dialog->setToValue(wrong);
        EXPECT_FALSE(dialog->commandSubmit.isEnabled()) << wrong;
    }
    dialog->setToValue(5);
    EXPECT_TRUE(dialog->commandSubmit.isEnabled());
    dialog->commandCancel.execute();
    EXPECT_THROW(await(dialog->task()), CanceledError);
}

TEST(DialogsTest, measuredLengthIsConvertedToTheSelectedUnit)
{
    const auto dialog = makeShared<ViewportFormViewModel>(false);
    dialog->setMeasured(Length::fromPostScriptPoints(72));
    EXPECT_EQ(dialog->fromValue(), 1);
    dialog->setSelectedFromUnit(2); // millimeters
    EXPECT_EQ(dialog->fromValue(), 25.4);
    dialog->setFromValue(30); // entered by the user
    dialog->setSelectedFromUnit(0);
    EXPECT_EQ(dialog->fromValue(), 30);
}

TEST(DialogsTest, theNextScaleBeginsWithTheUnitOfTheLastOne)
{
    for (int unit = 0; unit < ViewportFormViewModel::toUnits().size(); ++unit) {
        const auto last = makeShared<ViewportFormViewModel>(true);
        last->setSelectedToUnit(unit);
        last->setToValue(5);
        const auto next = makeShared<ViewportFormViewModel>(true);
        next->setUnitOf(*last->createMeasure(1), 1);
        EXPECT_EQ(next->selectedToUnit(), unit) << ViewportFormViewModel::toUnits()[unit].toStdString();
    }
}

TEST(DialogsTest, aBookmarkHasANameAndLeadsToAPageOfTheDocument)
{
    const auto form =
        makeShared<BookmarkFormViewModel>(BookmarkFormViewModel::Options{.maxPage = 10, .currentPage = 7});
    for (const auto& [wished, taken] : {std::pair{0, 1}, {25, 10}, {4, 4}}) {
        form->setBookmarkPageNumber(wished);
        EXPECT_EQ(form->bookmarkPageNumber(), taken);
    }
    form->commandSetCurrentPage.execute();
    EXPECT_EQ(form->bookmarkPageNumber(), 7);

    for (const auto& [title, canSubmit] : {std::pair{"   ", false}, {"A", true}, {"", false}, {"Beds", true}}) {
        form->setBookmarkTitle(title);
        EXPECT_EQ(form->commandSubmit.isEnabled(), canSubmit) << title;
    }
    form->commandDelete.execute(); // the command is not available in this form
    EXPECT_FALSE(form->isDeleted());
    form->commandSubmit.execute();
    form->commandCancel.execute();
    EXPECT_NO_THROW(await(form->task()));
}

TEST(DialogsTest, paperSizesBelongToTheLastSelectedPrinter)
{
    const auto task = std::make_shared<FakePrintTask>();
    const auto dialog = makeShared<PrintViewModel>(task);
    await(dialog->activate());
    EXPECT_EQ(dialog->printer.value(), "Office");
    dialog->printer.set("Hall");
    task->answer("Hall", {"A3", "A4"});
    ASSERT_TRUE(waitUntil([&] { return dialog->commandPrint.isEnabled(); }));
    task->answer("Office", {"Letter"});
    ASSERT_TRUE(waitForWork());
    EXPECT_EQ(dialog->paper.names(), QStringList({"A3", "A4"}));

    task->papers["Office"] = {};
    dialog->printer.set("Office");
    EXPECT_FALSE(dialog->commandPrint.isEnabled()); // the paper sizes of this printer are not known yet
    dialog->commandCancel.execute();
    task->answer("Office", {"Letter"});
    EXPECT_FALSE(dialog->commandPrint.isEnabled());
    await(dialog->disposeAsync());
}

TEST(DialogsTest, printDialogStaysOpenIfTheUserPicksNoFile)
{
    const auto task = std::make_shared<FakePrintTask>();
    task->answer("Office", {"A4"});
    const auto dialog = makeShared<PrintViewModel>(task);
    await(dialog->activate());
    ASSERT_TRUE(dialog->commandPrint.isEnabled());
    dialog->setFromPage(3);
    dialog->setToPage(2);
    task->hasFile = false;
    dialog->commandPrint.execute();
    EXPECT_FALSE(dialog->task().isDone());
    task->hasFile = true;
    dialog->setHasAllPages(false);
    dialog->commandPrint.execute();
    EXPECT_NO_THROW(await(dialog->task()));

    ASSERT_EQ(task->orders.size(), 2);
    EXPECT_EQ(std::pair(task->orders[0].firstPage, task->orders[0].lastPage), std::pair(1U, 14U));
    EXPECT_EQ(std::pair(task->orders[1].firstPage, task->orders[1].lastPage), std::pair(2U, 3U));
    await(dialog->disposeAsync());
}
