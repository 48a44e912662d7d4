#include "ViewFixture.h"

#include <context/documents/IDocuments.h>
#include <drawing/CanvasService.h>
#include <geometry/FrameworkSettings.h>
#include <pdf/PdfRuduRasterizer.h>
#include <presentation/dialogs/MergePromptFormVM.h>
#include <presentation/workspace/WorkspaceViewModel.h>
#include <QTest>
#include <viewer/DocumentViewer.h>

namespace {

// The workspace on a document, as somebody uses it.
class WorkspaceViewTest : public ViewTest {
protected:
    WorkspaceViewTest()
    {
        [[maybe_unused]] static const bool isSet =
            (FrameworkSettings::setCanvas(std::make_shared<CanvasService>()), true);
        resize(1100, 800);
        show(*workspace);
        view().window()->requestActivate(); // shortcuts need that
        EXPECT_TRUE(QTest::qWaitForWindowActive(view().window()));
        view().forceActiveFocus();
    }
    ~WorkspaceViewTest() override
    {
        hide();
        await(workspace->disposeAsync());
    }

    // In a tab of its own, and on screen.
    std::shared_ptr<ContextDoc> open(quint32 pageCount)
    {
        const PaperSize letter(PageType::USLetter);
        const auto document =
            await(context().documents().createAndSelectContextDoc("New", pageCount, letter, 0xFFFFFFFF)).result;
        wait(*document);
        return document;
    }
    void select(const ContextDoc& document)
    {
        await(context().documents().selectDocument(document.docId));
        wait(document);
    }
    void wait(const ContextDoc& document)
    {
        ASSERT_TRUE(waitUntil([&] { return document.view() && viewer().layout(); }));
        EXPECT_EQ(document.view(), &viewer());
    }
    DocumentViewer& viewer() { return dynamic_cast<DocumentViewer&>(item("viewer")); }
    void key(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(view().window(), key, modifiers); }
    void type(const char* text)
    {
        for (const char* letter = text; *letter; ++letter)
            QTest::keyClick(view().window(), *letter);
        key(Qt::Key_Return);
    }

    const std::shared_ptr<WorkspaceViewModel> workspace = makeShared<WorkspaceViewModel>(
        PresentationServices{nullptr, nullptr, nullptr, std::make_shared<PdfRuduRasterizer>(2)}, start());
};

} // namespace

TEST_F(WorkspaceViewTest, aTypedPageNumberLeadsThereAndBack)
{
    open(12);
    viewer().forceActiveFocus();
    key(Qt::Key_G, Qt::ControlModifier);
    ASSERT_TRUE(waitUntil([&] { return item("input").hasActiveFocus(); }));
    type("999");
    EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == 12; }));
    EXPECT_TRUE(item("back").isVisible());
    EXPECT_TRUE(viewer().hasActiveFocus()); // the keys turn pages again
    key(Qt::Key_G, Qt::ControlModifier);
    ASSERT_TRUE(waitUntil([&] { return item("input").hasActiveFocus(); }));
    type("abc");
    EXPECT_EQ(workspace->currentPage(), 12);
    EXPECT_EQ(item("pageIndicator").property("isEditMode"), false);
    key(Qt::Key_Left, Qt::AltModifier);
    EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == 1; }));
    takePictures();
}

TEST_F(WorkspaceViewTest, theZoomCanBeReadAndChanged)
{
    open(1);
    workspace->commandSetZoom.execute(80);
    hide();
    resize(56, 160);
    show("ZoomControls { }", {{"viewModel", QVariant::fromValue(workspace.get())}});
    takePictures();
    const double scale = workspace->documentVM()->scale();
    press("zoomIn");
    EXPECT_GT(workspace->documentVM()->scale(), scale);
}

TEST_F(WorkspaceViewTest, eachTabKeepsItsPlace)
{
    const auto first = open(9);
    workspace->changePage(5);
    workspace->commandSetZoom.execute(80); // on the way there
    workspace->changePage(4);
    EXPECT_EQ(workspace->zoomLevelLabel(), "80 %");
    workspace->changePage(5);
    const auto second = open(3);
    EXPECT_EQ(viewer().currentPage(), 1);
    select(*first);
    EXPECT_EQ(viewer().currentPage(), 5);
    EXPECT_EQ(workspace->zoomLevelLabel(), "80 %");
    select(*second);
    EXPECT_EQ(workspace->currentPage(), 1);
}

TEST_F(WorkspaceViewTest, underADialogNothingReacts)
{
    const auto document = open(3);
    const auto dialog = makeShared<MergePromptFormVM>();
    const auto question = workspace->modal().enqueue(dialog);
    key(Qt::Key_W, Qt::ControlModifier);
    key(Qt::Key_G, Qt::ControlModifier);
    EXPECT_EQ(item("pageIndicator").property("isEditMode"), false);
    EXPECT_FALSE(viewer().isEnabled());
    EXPECT_EQ(workspace->getDocCount(), 1);
    key(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return question.isCanceled(); }));
    EXPECT_TRUE(waitUntil([&] { return viewer().isEnabled(); }));
    EXPECT_TRUE(viewer().hasActiveFocus());
}

TEST_F(WorkspaceViewTest, keysOfThePageWork)
{
    struct Case {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        int page;
        const char* zoom;
    };
    open(6);
    workspace->commandSetZoom.execute(60);
    viewer().forceActiveFocus();
    const Qt::KeyboardModifiers none;
    for (const auto& [pressed, modifiers, page, zoom] :
        std::vector<Case>{{Qt::Key_Equal, none, 1, "90 %"}, {Qt::Key_Minus, Qt::ControlModifier, 1, "60 %"},
            {Qt::Key_Plus, Qt::KeypadModifier, 1, "60 %"}, {Qt::Key_0, Qt::ControlModifier, 1, "50 %"}}) {
        key(pressed, modifiers);
        EXPECT_EQ(workspace->currentPage(), page) << pressed;
        EXPECT_EQ(workspace->zoomLevelLabel(), zoom) << pressed;
    }
    for (const auto& [pressed, modifiers, page, zoom] : std::vector<Case>{{Qt::Key_Space, none, 2, ""},
             {Qt::Key_Space, Qt::ShiftModifier, 1, ""}, {Qt::Key_End, Qt::ControlModifier, 6, ""}}) {
        key(pressed, modifiers);
        EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == page; })) << pressed;
    }
}

TEST_F(WorkspaceViewTest, aPanelTakesPressesWhileItOpens)
{
    open(3);
    press("pages");
    ASSERT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("showAll"); }));
    press("showAll");
    EXPECT_TRUE(workspace->overlayVM());
    EXPECT_EQ(workspace->menuVM()->visibilityState.value(), MainMenuVisibility::Full);
}

TEST_F(WorkspaceViewTest, panelsOfTheDocumentFollowIt)
{
    const auto first = open(5);
    open(3);
    const auto shown = [&](const char* name) { return waitUntil([&] { return view().findChild<QQuickItem*>(name); }); };
    const auto pages = [&] { return dynamic_cast<PageManagerVM&>(*workspace->getPageManagerVM()).pages.count(); };
    press("pages");
    ASSERT_TRUE(shown("thumbs"));
    EXPECT_EQ(pages(), 3);
    select(*first);
    EXPECT_EQ(pages(), 5);
    EXPECT_TRUE(waitUntil([&] {
        return item("thumbs").property("pages").value<QObject*>()
            == &dynamic_cast<PageManagerVM&>(*workspace->getPageManagerVM()).pages;
    }));
    workspace->changePage(4);
    EXPECT_TRUE(waitUntil([&] { return item("thumbs").property("focusPage") == 4; }));

    press("showAll");
    EXPECT_TRUE(waitUntil([&] { return workspace->overlayVM() == workspace->getPageManagerVM(); }));
    ASSERT_TRUE(shown("zoom"));
    workspace->commandShowWorkspace.execute();

    press("options");
    ASSERT_TRUE(shown("saveAs"));
    key(Qt::Key_Comma, Qt::ControlModifier);
    EXPECT_TRUE(
        waitUntil([&] { return std::dynamic_pointer_cast<SettingsViewModel>(workspace->overlayVM()) != nullptr; }));
    key(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return !workspace->overlayVM(); }));
}

TEST_F(WorkspaceViewTest, theSettingsLeadToSignaturesAndTour)
{
    key(Qt::Key_Comma, Qt::ControlModifier);
    const auto settings = std::dynamic_pointer_cast<SettingsViewModel>(workspace->overlayVM());
    ASSERT_TRUE(settings);
    settings->activatePart(ViewType::Annotation);
    press("signatures");
    ASSERT_TRUE(workspace->dialogVM());
    press("create");
    ASSERT_TRUE(waitUntil([&] { return item("name").hasActiveFocus(); }));
    key(Qt::Key_Escape); // ends the form only
    EXPECT_TRUE(waitUntil([&] { return item("create").isVisible(); }));
    EXPECT_TRUE(workspace->dialogVM());
    key(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return !workspace->dialogVM(); }));

    settings->activatePart(ViewType::Help);
    press("tour");
    press("nextStep");
    key(Qt::Key_Right);
    EXPECT_EQ(workspace->overlayVM()->property("screenIndex"), 2);
    press("skip");
    EXPECT_NE(workspace->overlayVM()->id(), int(ViewType::Walkthrough));
}
