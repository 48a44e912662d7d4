#include "ViewFixture.h"

#include <platform/FileWrapper.h>
#include <presentation/dialogs/BookmarkFormViewModel.h>
#include <presentation/dialogs/MergePromptFormVM.h>
#include <presentation/dialogs/MessageViewModel.h>
#include <presentation/dialogs/PasswordPromptFormViewModel.h>
#include <presentation/dialogs/PrintAdvancedVM.h>
#include <presentation/dialogs/SaveAdvancedViewModel.h>
#include <presentation/dialogs/TextEntryViewModel.h>
#include <presentation/dialogs/ViewportFormViewModel.h>
#include <presentation/files/NewDocumentViewModel.h>
#include <presentation/menus/DocumentOptionsViewModel.h>
#include <support/PresentationFixture.h>
#include <support/Qpdf.h>

namespace {

// Shows the panels for a document with five pages, and its dialogs.
class DocumentPanelsTest : public ViewTest, public IDocVMAppDelegate, public IDocOptVMDelegate {
protected:
    DocumentPanelsTest()
    {
        const PaperSize letter(PageType::USLetter);
        const auto created =
            await(context().documents().createAndSelectContextDoc("Garden plan", 5, letter, 0xFFFFFFFF));
        document = await(DocVM::create(presentation, created.result, *this));
        await(document->activate());
    }
    ~DocumentPanelsTest() override
    {
        hide();
        await(document->disposeAsync());
    }

    // Shows a panel with the same width as in the main menu.
    void showPanel(const char* view)
    {
        resize(312, 760);
        show("import Quillmark.Toolkit\nRectangle { id: panel; required property DocVM viewModel; color: Theme.panel\n"
                + QByteArray(view)
                + " { objectName: \"panel\"; x: 16; y: 16; width: parent.width - 32; viewModel: panel.viewModel } }",
            {{"viewModel", QVariant::fromValue(document.get())}});
    }
    void type(const char* name, const QString& text, Qt::Key last = Qt::Key_Return)
    {
        auto& field = item(name);
        press(field);
        field.forceActiveFocus();
        for (const QChar letter : text)
            QTest::keyClick(field.window(), letter.toLatin1());
        QTest::keyClick(field.window(), last);
    }

    FakeMain main;
    Presentation presentation{
        {nullptr, std::make_shared<PickingStorage>(), std::make_shared<FakeClipboard>(), nullptr}, start(), main};
    std::shared_ptr<DocVM> document;
    int prints = 0;

private:
    void pageChanged(int, bool, bool) override { }
    void scaleChanged(double) override { }
    void shareRequested() override { }
    Task<> print() override
    {
        ++prints;
        return completedTask();
    }
    std::shared_ptr<DocVM> getSelectedDocVM() const override { return document; }
};

} // namespace

TEST_F(DocumentPanelsTest, panelsFitIntoTheMainMenu)
{
    for (const char* view : {"DocumentInfo", "Annotations", "PageManipulation", "ViewAndLayout", "PasswordForm"}) {
        SCOPED_TRACE(view);
        showPanel(view);
        auto& panel = item("panel");
        EXPECT_LE(panel.childrenRect().right(), panel.width() + 12);
        takePictures(panel);
        hide();
    }
    showPanel("PageManipulation");
    for (const char* tab : {"rotateTab", "deleteTab"}) {
        press(tab);
        takePictures(*item("form").property("item").value<QQuickItem*>());
    }
}

TEST_F(DocumentPanelsTest, optionsApplyToTheCurrentDocument)
{
    context().settings().isForceSaveAs.set(true);
    const auto options = makeShared<DocumentOptionsViewModel>(presentation, *this);
    resize(312, 760);
    document->contextDoc()->setLoadingState(DocLoadingState::Opened); // set by the viewer when it shows the document
    show(*options);
    EXPECT_EQ(item("saveAndClose").property("text"), "Save As & Close");
    takePictures();

    // A menu item replaces the list with its own controls. When the panel is opened again, it shows the list.
    press("entry");
    EXPECT_TRUE(item("page").isVisible());
    EXPECT_FALSE(item("entry").isVisible());
    press("backButton");
    EXPECT_TRUE(item("entry").isVisible());
    press("entry");
    view().window()->requestActivate(); // required for shortcuts
    ASSERT_TRUE(QTest::qWaitForWindowActive(view().window()));
    QTest::keyClick(view().window(), Qt::Key_Escape);
    EXPECT_TRUE(item("entry").isVisible());
    press("entry");
    view().setVisible(false);
    view().setVisible(true);
    EXPECT_TRUE(item("entry").isVisible());

    press("print");
    EXPECT_EQ(prints, 1);
    document->commandPrint.setIsEnabled(false);
    press("print");
    EXPECT_EQ(prints, 1);
    press("saveAdvanced");
    ASSERT_TRUE(waitUntil([&] { return main.modal().current().value() != nullptr; }));
    std::dynamic_pointer_cast<DialogViewModelBase>(main.modal().current().value())->commandCancel.execute();
    EXPECT_TRUE(waitUntil([&] { return main.modal().current().value() == nullptr; }));
    hide();
    await(options->disposeAsync());
}

TEST_F(DocumentPanelsTest, layoutPanelShowsAndChangesTheView)
{
    showPanel("ViewAndLayout");
    press("coverContinuous");
    press("fitWidth");
    EXPECT_EQ(document->docLayoutMode(), DocLayoutMode::CoverContinuous);
    EXPECT_EQ(document->pageFitMode(), PageFitMode::FitWidth);
    EXPECT_TRUE(item("coverContinuous").property("checked").toBool());
    press("save");
    EXPECT_EQ(item("defaultView").property("text"), "Cover page continuous, fit to width");
    document->setDocLayoutMode(DocLayoutMode::Single);
    EXPECT_TRUE(item("single").property("checked").toBool());
    press("reset");
    EXPECT_EQ(document->docLayoutMode(), DocLayoutMode::CoverContinuous);
    for (const char* control : {"single", "fitPage", "night", "save", "reset"}) {
        press(control);
        EXPECT_FALSE(item(control).hasFocus()) << control << " receives the page keys instead of the document";
    }
}

TEST_F(DocumentPanelsTest, enterSubmitsAPageForm)
{
    document->changePage(2);
    showPanel("PageManipulation");
    type("position", "4"); // replaces the number of the current page
    ASSERT_TRUE(waitUntil([&] { return document->getPageCount() == 6; }));

    document->changePage(3);
    press("deleteTab");
    EXPECT_EQ(item("from").property("value"), 3);
    EXPECT_EQ(item("to").property("value"), 3);
    dialogs->answers = {true};
    press("delete");
    EXPECT_TRUE(waitUntil([&] { return document->getPageCount() == 5; }));
}

TEST_F(DocumentPanelsTest, paperColorCanBeEnteredAsHexCode)
{
    showPanel("PageManipulation");
    auto& paper = document->manipulationInsertViewModel()->selectedColor;
    EXPECT_FALSE(item("customColor").isVisible());
    paper.option.setIndex(static_cast<int>(paper.option.options().size()) - 1);
    ASSERT_TRUE(item("customColor").isVisible());
    const auto enter = [&](const char* text) {
        item("customColor").setProperty("text", "");
        type("customColor", text, Qt::Key_Tab);
        return paper.value();
    };
    EXPECT_EQ(enter("00FF00"), ColorComponents(0xFF00FF00));
    EXPECT_EQ(enter("green"), ColorComponents(0xFF00FF00));
    EXPECT_EQ(item("customColor").property("text"), "00FF00");
}

TEST_F(DocumentPanelsTest, newDocumentHasEitherAColorOrAPattern)
{
    const auto form = makeShared<NewDocumentViewModel>(presentation);
    resize(440, 720);
    show(*form);
    takePictures();
    press("ruled");
    EXPECT_TRUE(form->isPattern());
    EXPECT_TRUE(item("patterns").isVisible());
    EXPECT_FALSE(item("colors").isVisible());
    EXPECT_EQ(item("patterns").property("icons").toStringList().value(0), "PatternNotebookLarge");
    form->setIsLandscape(true);
    EXPECT_TRUE(item("landscape").property("checked").toBool());
    hide();
    await(form->disposeAsync());
}

TEST_F(DocumentPanelsTest, cancelClosesEachDialog)
{
    const auto entry = makeShared<TextEntryViewModel>(TextEntryViewModel::Options{.title = "Note", .canDelete = true});
    entry->setText("Fewer courgettes next year");
    const auto viewport = makeShared<ViewportFormViewModel>(true);
    viewport->setTitle("Calibrate Page");
    const auto bookmark = makeShared<BookmarkFormViewModel>(
        BookmarkFormViewModel::Options{.title = "Edit Bookmark", .submitLabel = "Update Bookmark", .maxPage = 5});
    bookmark->setBookmarkTitle("The three beds");
    bookmark->setBookmarkPageNumber(3);
    const std::vector<std::shared_ptr<DialogViewModelBase>> shown{entry, viewport, bookmark,
        makeShared<MergePromptFormVM>(), makeShared<SaveAdvancedViewModel>(document), makeShared<PrintAdvancedVM>()};
    resize(480, 560);
    for (const auto& dialog : shown) {
        SCOPED_TRACE(dialog->metaObject()->className());
        show(*dialog);
        takePictures();
        press("cancel");
        EXPECT_TRUE(dialog->task().isDone());
        hide();
        await(dialog->disposeAsync());
    }
}

TEST_F(DocumentPanelsTest, messageReturnsTheChosenAnswer)
{
    const auto ask = [](QStringList answers, Enter enter) {
        return makeShared<MessageViewModel>("Save Changes?",
            "There are unsaved changes. Would you like to save this document?", std::move(answers), enter);
    };
    resize(480, 400);
    const auto question = ask({"Save", "Discard Changes", "Cancel"}, Enter::Saves);
    show(*question);
    takePictures();
    EXPECT_TRUE(item("answer1").property("dangerous").toBool());
    press("answer1");
    EXPECT_TRUE(question->task().isDone());
    EXPECT_EQ(question->chosen(), 1);
    hide();

    const auto wide = ask({"Yes, open it", "Yes & don't show this again", "Cancel"}, Enter::Accepts);
    show(*wide);
    EXPECT_FALSE(item("answer1").property("dangerous").toBool());
    EXPECT_GT(item("answer1").y(), item("answer0").y()); // the window is too narrow for both in one row
    wide->commandCancel.execute();
    EXPECT_EQ(wide->chosen(), 2);
    hide();

    const auto dangerous = ask({"Yes", "No"}, Enter::Rejects);
    show(*dangerous);
    EXPECT_FALSE(item("answer0").hasFocus());
    EXPECT_TRUE(item("answer1").hasFocus());
    hide();
    await(dangerous->disposeAsync());
    await(question->disposeAsync());
    await(wide->disposeAsync());
}

TEST_F(DocumentPanelsTest, wrongPasswordIsReportedAndCanBeCorrected)
{
    QFile plain(document->contextDoc()->scratch()->scratchFile()->path());
    ASSERT_TRUE(plain.open(QIODevice::ReadOnly));
    write("cache/locked.pdf", qpdf::encrypted(plain.readAll(), "secret", "owner"));
    const auto file = makeShared<FileWrapper>(path("cache/locked.pdf"), StorageType::External);
    const auto pdf = await(PdfService().open(file, false));
    const auto dialog = makeShared<PasswordPromptFormViewModel>(pdf);
    dialog->setTitle("LEASE AGREEMENT.PDF IS PROTECTED");
    resize(480, 400);
    show(*dialog);
    type("password", "wrong");
    ASSERT_TRUE(waitUntil([&] { return item("password").property("wrong").toBool(); }));
    takePictures();
    item("password").setProperty("text", "");
    type("password", "secret");
    ASSERT_TRUE(waitUntil([&] { return dialog->task().isDone(); }));
    EXPECT_TRUE(dialog->isUnlocked());
    hide();
    await(dialog->disposeAsync());
}
