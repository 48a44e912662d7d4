#include <presentation/dialogs/SignatureSelectionViewModel.h>
#include <support/PresentationFixture.h>

namespace {

class SignaturesTest : public PresentationTest {
protected:
    std::shared_ptr<SignatureSelectionViewModel> open(bool isInsertMode)
    {
        auto dialog = makeShared<SignatureSelectionViewModel>(context(), isInsertMode);
        await(dialog->activate());
        return dialog;
    }

    static void fill(CreateSignatureVM& form, const QString& name)
    {
        form.setName(name);
        form.setCompany("Home");
        form.setPathData(PathGeometry2D(u"M0,0 L10,0 L10,10 Z"));
    }
};

} // namespace

TEST_F(SignaturesTest, aNewSignatureIsChosenAndCanBeInserted)
{
    const auto dialog = open(true);
    for (const QString name : {"Ann", "Lee"}) {
        dialog->commandCreate.execute();
        EXPECT_FALSE(dialog->commandCancel.isEnabled()) << "Escape must only close the form.";
        const auto form = dialog->createSignatureVM();
        EXPECT_FALSE(form->commandSave.isEnabled());
        fill(*form, name);
        form->commandSave.execute();
        ASSERT_TRUE(
            waitUntil([&] { return !dialog->selection.isEmpty() && dialog->selectedSignature()->name() == name; }));
        EXPECT_EQ(dialog->createSignatureVM(), nullptr);
    }
    EXPECT_EQ(dialog->signatures.count(), 2);
    dialog->commandInsert.execute();
    EXPECT_NO_THROW(await(dialog->task()));
    EXPECT_EQ(dialog->selectedSignature()->data, context().tools().signatures().at(1));
}

TEST_F(SignaturesTest, aSignatureThatIsStillBeingStoredIsInsertedAfterwards)
{
    const auto older = std::make_shared<Signature>();
    older->path.stroke = ColorPalette::black;
    await(context().tools().addSignature(older));
    const auto dialog = open(true);
    EXPECT_FALSE(dialog->insertWhenStored());
    dialog->commandCreate.execute();
    fill(*dialog->createSignatureVM(), "Ann");
    // Presses Enter as soon as the list contains the new signature, which is not yet saved at that moment.
    const auto pressEnter = [&](const auto&) { EXPECT_TRUE(dialog->insertWhenStored()); };
    const auto added = dialog->signatures.changed.subscribe(pressEnter);
    dialog->createSignatureVM()->commandSave.execute();
    EXPECT_NO_THROW(await(dialog->task()));
    EXPECT_EQ(dialog->selectedSignature()->name(), "Ann");
}

TEST_F(SignaturesTest, aFormNeedsANameACompanyAndADrawing)
{
    const struct {
        const char* name;
        const char* company;
        bool hasDrawing;
        bool canSave;
    } cases[] = {{"Ann", "Home", true, true}, {"Ann", " ", true, false}, {" ", "Home", true, false},
        {"Ann", "Home", false, false}};
    for (const auto& test : cases) {
        const auto form = makeShared<CreateSignatureVM>();
        form->setName(test.name);
        form->setCompany(test.company);
        if (test.hasDrawing)
            form->setPathData(PathGeometry2D(u"M0,0 L10,0"));
        EXPECT_EQ(form->commandSave.isEnabled(), test.canSave) << test.name << test.company << test.hasDrawing;
        form->commandReset.execute();
        EXPECT_FALSE(form->commandSave.isEnabled());
        form->setName("Ann");
        form->setCompany("Home");
        EXPECT_TRUE(form->commandSave.isEnabled()) << "An erased drawing can be saved.";
    }
}

TEST_F(SignaturesTest, managingDeletesWithoutInserting)
{
    const auto signature = std::make_shared<Signature>();
    signature->path.stroke = ColorPalette::black;
    await(context().tools().addSignature(signature));
    const auto dialog = open(false);
    dialog->selection.add(dialog->signatures.at(0));
    EXPECT_FALSE(dialog->commandInsert.isEnabled());

    dialog->commandCreate.execute();
    dialog->createSignatureVM()->commandCancel.execute();
    ASSERT_TRUE(waitUntil([&] { return dialog->commandCancel.isEnabled(); }));
    EXPECT_EQ(dialog->signatures.count(), 1);

    dialog->commandDelete.execute();
    ASSERT_TRUE(waitUntil([&] { return dialog->signatures.isEmpty(); }));
    EXPECT_TRUE(context().tools().signatures().isEmpty());
    EXPECT_TRUE(dialog->selection.isEmpty());
    EXPECT_TRUE(dialogs->shown.empty());
}

TEST_F(SignaturesTest, aSignatureThatCannotBeStoredIsNotShownAsSavedAndNotLost)
{
    ASSERT_TRUE(QDir().mkpath(path("data/v2/Signatures.json/in the way")));
    const auto dialog = open(false);
    dialog->commandCreate.execute();
    fill(*dialog->createSignatureVM(), "Ann");
    dialog->createSignatureVM()->commandSave.execute();
    ASSERT_TRUE(waitUntil([&] { return !dialogs->shown.empty(); }));
    EXPECT_TRUE(dialogs->shown[0].startsWith("Unable to store the signature")) << dialogs->shown[0].toStdString();
    EXPECT_TRUE(dialog->signatures.isEmpty());
    QDir(path("data/v2/Signatures.json")).removeRecursively();
    ASSERT_TRUE(waitUntil([&] { return dialog->createSignatureVM(); })); // the drawn signature is still there
    dialog->createSignatureVM()->commandSave.execute();
    ASSERT_TRUE(waitUntil([&] { return dialog->signatures.count() == 1; }));
    EXPECT_EQ(dialog->signatures.at(0)->name(), "Ann");
}
