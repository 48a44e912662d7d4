#include <presentation/dialogs/PasswordPromptFormViewModel.h>
#include <presentation/dialogs/TextEntryViewModel.h>
#include <presentation/dialogs/ViewportFormViewModel.h>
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

TEST(DialogsTest, deletingAnswersToo)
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
