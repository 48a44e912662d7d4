#include "WorkspaceFixture.h"

#include <context/INotification.h>
#include <context/tools/ITools.h>
#include <document/DataMeasure.h>
#include <document/DataShapes.h>
#include <document/DataViewport.h>
#include <document/IPdfAnnotation.h>
#include <document/IPdfPage.h>
#include <document/SearchQueries.h>
#include <drawing/Conversions.h>
#include <engine/PDFDoc.h>
#include <presentation/dialogs/MergePromptFormVM.h>
#include <QMimeData>
#include <QStyleHints>
#include <radial/protractor/PageMeasure.h>
#include <support/Qpdf.h>
#include <support/TextPdf.h>
#include <support/Widgets.h>
#include <toolkit/PointerRoute.h>

TEST_F(WorkspaceViewTest, enteredPageIsShownAndCanBeLeftWithBack)
{
    open(12);
    viewer().forceActiveFocus();
    key(Qt::Key_G, Qt::ControlModifier);
    ASSERT_TRUE(waitUntil([&] { return item("input").hasActiveFocus(); }));
    type("999");
    EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == 12; }));
    EXPECT_TRUE(item("back").isVisible());
    EXPECT_TRUE(viewer().hasActiveFocus()); // so that the keys turn pages again
    key(Qt::Key_G, Qt::ControlModifier);
    ASSERT_TRUE(waitUntil([&] { return item("input").hasActiveFocus(); }));
    type("abc");
    EXPECT_EQ(workspace->currentPage(), 12);
    EXPECT_EQ(item("pageIndicator").property("isEditMode"), false);
    key(Qt::Key_Left, Qt::AltModifier);
    EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == 1; }));
    takePictures();
}

TEST_F(WorkspaceViewTest, zoomInButtonIncreasesTheScale)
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

TEST_F(WorkspaceViewTest, eachTabKeepsItsPageAndZoom)
{
    const auto first = open(9);
    workspace->changePage(5);
    workspace->commandSetZoom.execute(80); // while the viewer is still moving to the page
    workspace->changePage(4);
    EXPECT_EQ(workspace->zoomLevelLabel(), "80 %");
    workspace->changePage(5);
    const auto second = open(3);
    EXPECT_EQ(viewer().currentPage(), 1);
    select(*first);
    EXPECT_EQ(viewer().currentPage(), 5);
    EXPECT_EQ(workspace->zoomLevelLabel(), "80 %");
    resize(700, 500);
    select(*second);
    EXPECT_EQ(workspace->currentPage(), 1);
    EXPECT_NEAR(viewer().displayScale(), viewer().height() / 792, 1e-3); // fitted to the current size of the window
}

TEST_F(WorkspaceViewTest, documentIsDisabledWhileADialogIsOpen)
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

    const auto answered = workspace->modal().enqueue(makeShared<MergePromptFormVM>());
    key(Qt::Key_Return);
    EXPECT_TRUE(waitUntil([&] { return answered.isDone(); }));
    EXPECT_FALSE(answered.isCanceled());
}

TEST_F(WorkspaceViewTest, controlFocusedWithTabKeepsTheFocus)
{
    open(1);
    auto& button = item("zoomIn");
    button.forceActiveFocus(Qt::TabFocusReason);
    constexpr int untilEverythingFades = 3500;
    QTest::qWait(untilEverythingFades);
    EXPECT_TRUE(button.hasActiveFocus());
    EXPECT_TRUE(button.isVisible());

    const auto question = workspace->modal().enqueue(makeShared<MergePromptFormVM>());
    EXPECT_FALSE(button.hasActiveFocus());
    key(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return button.hasActiveFocus(); }));

    workspace->commandShowSettings.execute();
    EXPECT_FALSE(button.isVisible()) << "a covered control is visible to screen readers";
    key(Qt::Key_Escape);
    EXPECT_TRUE(viewer().hasActiveFocus());
}

TEST_F(WorkspaceViewTest, passwordFieldGetsTheFocusWhenAProtectedFileOpens)
{
    const auto isTypedInto = [&](const char* name) {
        return waitUntil([&] { return view().window()->activeFocusItem()->objectName() == name; });
    };
    open(1);
    key(Qt::Key_F, Qt::ControlModifier);
    ASSERT_TRUE(isTypedInto("query"));
    write("cache/locked.pdf", qpdf::encrypted(textPdf({"secret"}), "user", "owner"));
    await(workspace->openFile(
        UserFile::create(makeShared<FileWrapper>(path("cache/locked.pdf"), StorageType::External))));
    EXPECT_TRUE(isTypedInto("password"));
}

TEST_F(WorkspaceViewTest, keysChangeThePageAndTheZoom)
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
    for (const auto& [pressed, modifiers, page, zoom] : std::vector<Case>{{Qt::Key_Equal, none, 1, "90 %"},
             {Qt::Key_Minus, Qt::ControlModifier, 1, "60 %"}, {Qt::Key_Plus, Qt::KeypadModifier, 1, "60 %"},
             {Qt::Key_0, Qt::ControlModifier, 1, "50 %"}, {Qt::Key_Equal, none, 1, "75 %"},
             {Qt::Key_0, Qt::ControlModifier | Qt::ShiftModifier, 1, "50 %"}}) { // French keyboards need Shift for 0
        key(pressed, modifiers);
        EXPECT_EQ(workspace->currentPage(), page) << pressed;
        EXPECT_EQ(workspace->zoomLevelLabel(), zoom) << pressed;
    }
    for (const auto& [pressed, modifiers, page, zoom] :
        std::vector<Case>{{Qt::Key_Space, none, 2, ""}, {Qt::Key_Space, Qt::ShiftModifier, 1, ""},
            {Qt::Key_Right, none, 2, ""}, {Qt::Key_Left, none, 1, ""}, {Qt::Key_End, Qt::ControlModifier, 6, ""}}) {
        key(pressed, modifiers);
        EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == page; })) << pressed;
    }
    key(Qt::Key_F, Qt::ControlModifier);
    ASSERT_TRUE(waitUntil([&] {
        const auto* const query = view().findChild<QQuickItem*>("query");
        return query && query->hasActiveFocus();
    }));
    QTest::qWait(50); // waits, because the shortcut moves the focus to the search field a second time
    key(Qt::Key_Escape);
    EXPECT_TRUE(viewer().hasActiveFocus());
}

TEST_F(WorkspaceViewTest, pageDoesNotMoveDuringAStroke)
{
    open(6);
    context().tools().selectTool(ToolType::Pen1);
    viewer().forceActiveFocus();
    const double scale = viewer().displayScale();
    const QPointF start = place({300, 400});
    desk().penDown(start);
    desk().penMove(start + QPointF(20, 0));
    key(Qt::Key_Plus, Qt::ControlModifier);
    key(Qt::Key_Space);
    workspace->documentVM()->showRegion(workspace->documentVM()->contextDoc()->getPage(5), {10, 10, 20, 20});
    key(Qt::Key_T, Qt::ControlModifier);
    key(Qt::Key_B, Qt::ControlModifier);
    resize(900, 600);
    QTest::qWait(50);
    EXPECT_EQ(place({300, 400}), start);
    desk().penUp(start + QPointF(20, 0));
    EXPECT_TRUE(waitUntil([&] { return viewer().currentPage() == 5 && viewer().displayScale() > scale; }));
    EXPECT_EQ(viewer().height(), 600);
}

TEST_F(WorkspaceViewTest, switchingTabsDuringAStrokeLosesNoInk)
{
    const auto passed = open(1); // only shown for a moment, while the user switches to `next` with Ctrl+Tab
    const auto next = open(1);
    const auto shown = open(1);
    context().tools().selectTool(ToolType::Pen1);
    const auto inkOn = [](const auto& document) { return document->getPage(1)->searchAnnotations({}); };
    const QPointF start = place({100, 400});
    const QPointF end = place({300, 400});
    desk().penDown(start);
    for (const auto& document : {passed, next}) {
        context().documents().selectDocument(document->docId).forget();
        QTest::qWait(100);
    }
    desk().penMove(end);

    const auto writeOn = [&] {
        desk().penDown(start);
        desk().penMove(end);
        desk().penUp(end);
    };
    QObject::connect(&viewer(), &DocumentViewer::documentChanged, &viewer(), writeOn, Qt::QueuedConnection);
    desk().penUp(end);
    EXPECT_TRUE(waitUntil([&] { return inkOn(next).size() == 1; }));
    EXPECT_TRUE(inkOn(passed).empty());
    ASSERT_EQ(inkOn(shown).size(), 1);
    EXPECT_NEAR(inkOn(shown).front()->bounds().width(), 200, 10);
}

// The page indicator covers the last line of a page. Once hidden, it must not appear again while the user writes there.
TEST_F(WorkspaceViewTest, hiddenControlsDoNotAppearUnderThePen)
{
    const auto document = open(3);
    context().tools().selectTool(ToolType::Pen1);
    const QQuickItem& number = item("pageIndicator");
    const QPointF spot = number.mapToScene({10, 10});
    ASSERT_TRUE(number.isVisible());
    desk().penDown(spot - QPointF(0, 200));
    desk().penUp(spot - QPointF(0, 200));
    desk().pen(QEvent::TabletMove, spot, Qt::NoButton);
    desk().penDown(spot);
    desk().penUp(spot);
    const auto dots = [&] { return document->getPage(1)->searchAnnotations({}).size(); };
    EXPECT_TRUE(waitUntil([&] { return dots() == 2; }));
    EXPECT_TRUE(waitUntil([&] { return !number.isVisible(); }));
    context().tools().selectTool(ToolType::Pan);
    desk().pen(QEvent::TabletMove, spot, Qt::NoButton);
    EXPECT_TRUE(number.isVisible());
}

TEST_F(WorkspaceViewTest, controlThatFadedOutUnderTheMouseGetsTheNextClick)
{
    open(3);
    context().tools().selectTool(ToolType::Pen1);
    const QQuickItem& number = item("pageIndicator");
    const QPoint spot = number.mapToScene({10, 10}).toPoint();
    QTest::mouseMove(view().window(), spot);
    desk().penDown(spot - QPointF(0, 200)); // hides the control immediately
    desk().penUp(spot - QPointF(0, 200));
    ASSERT_TRUE(waitUntil([&] { return !number.isVisible(); }));
    QTest::mouseClick(view().window(), Qt::LeftButton, {}, spot);
    EXPECT_EQ(number.property("isEditMode"), true);
}

TEST_F(WorkspaceViewTest, deleteKeyOnlyDeletesAVisibleSelection)
{
    const auto document = open(3);
    const auto page = document->getPage(1);
    const auto box = DataRectangle::createNew(page, {100, 100, 200, 200}, 1, ColorPalette::red, 0);
    workspace->documentVM()->selectElements(await(document->addElements({box})));
    viewer().forceActiveFocus();
    const auto isInSight = [&] { return viewer().boundingRect().intersects(viewer().selectionArea()); };
    workspace->changePage(3);
    ASSERT_TRUE(waitUntil([&] { return !isInSight(); }));
    key(Qt::Key_Delete); // the selection is not visible, so the user would not notice that it was deleted
    await(document->lockEdits()).release();
    EXPECT_FALSE(page->searchAnnotations({}).empty());
    workspace->changePage(1);
    ASSERT_TRUE(waitUntil(isInSight));
    key(Qt::Key_Delete);
    EXPECT_TRUE(waitUntil([&] { return page->searchAnnotations({}).empty(); }));
}

TEST_F(WorkspaceViewTest, clicksThatClosePanelsOrActivateTheWindowDoNotDraw)
{
    const auto document = open(3);
    press("pages");
    ASSERT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("showAll"); }));
    auto* const pageMenu = view().findChild<QObject*>("pageMenu");
    pageMenu->setProperty("parent", QVariant::fromValue(&item("showAll")));
    pageMenu->setProperty("visible", true);
    ASSERT_GT(item("turnLeft").mapToScene({116, 0}).x(), item("menu").width());
    press("turnLeft"); // outside of the panel, but in a menu that belongs to it, so the panel stays open
    EXPECT_EQ(workspace->menuVM()->visibilityState.value(), MainMenuVisibility::Full);
    pageMenu->setProperty("visible", true);
    key(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return !pageMenu->property("visible").toBool(); }));
    press("showAll");
    EXPECT_TRUE(workspace->overlayVM());
    EXPECT_EQ(workspace->menuVM()->visibilityState.value(), MainMenuVisibility::Full);

    workspace->commandShowWorkspace.execute();
    press(viewer()); // closes the panel, and must not draw, although a pen is the current tool
    EXPECT_NE(workspace->menuVM()->visibilityState.value(), MainMenuVisibility::Full);
    for (const auto type : {QEvent::FocusOut, QEvent::FocusIn}) {
        QFocusEvent focus(type);
        QCoreApplication::sendEvent(view().window(), &focus);
    }
    press(viewer()); // activates the window, and must not draw either
    await(document->lockEdits()).release();
    const auto dots = [&] { return document->getPage(1)->searchAnnotations({}).size(); };
    EXPECT_EQ(dots(), 0);
    press("pages");
    key(Qt::Key_Escape);
    EXPECT_NE(workspace->menuVM()->visibilityState.value(), MainMenuVisibility::Full);

    // The clicks that closed the menu and activated the window did not draw dots, but the next one does.
    press(viewer());
    EXPECT_TRUE(waitUntil([&] { return dots() > 0 && document->savingState.value() != LoadingState::Loading; }));
    EXPECT_EQ(dots(), 1);
}

TEST_F(WorkspaceViewTest, firstStrokeAfterActivatingTheWindowIsDrawn)
{
    const auto document = open(1);
    const auto activateAndDrag = [&](const QPointF& way) {
        for (const auto type : {QEvent::FocusOut, QEvent::FocusIn}) {
            QFocusEvent focus(type);
            QCoreApplication::sendEvent(view().window(), &focus);
        }
        const QPointF spot = place({200, 400});
        drag(spot, spot + way);
    };
    const auto strokes = [&] { return document->getPage(1)->searchAnnotations({}).size(); };
    activateAndDrag({1, 1}); // too short for a drag, so it counts as a click
    await(document->lockEdits()).release();
    EXPECT_EQ(strokes(), 0);
    activateAndDrag({3, 4});
    EXPECT_TRUE(waitUntil([&] { return strokes() > 0 && document->savingState.value() != LoadingState::Loading; }));
    EXPECT_EQ(strokes(), 1);
}

TEST_F(WorkspaceViewTest, clickThatActivatesTheWindowFocusesAFormField)
{
    const auto form = rudu::PDFDoc::create();
    form->appendPage(form->createPage({0, 0, 612, 792}));
    for (const double y : {600, 500})
        addWidget(*form, 1, {100, y, 300, y + 30}, "Tx", QString::number(y));
    open("form.pdf", form->saveToBuffer());
    context().tools().selectTool(ToolType::Pen1);
    key(Qt::Key_Escape); // closes the panel that opens with a file
    ASSERT_TRUE(waitUntil([&] { return viewer().enterForm(); }));
    const QPointF second = place({200, 515});
    ASSERT_TRUE(waitUntil([&] { return PointerRoute::find(*view().window(), toPortable(second)).isStockControl(); }));
    for (const auto type : {QEvent::FocusOut, QEvent::FocusIn}) {
        QFocusEvent focus(type);
        QCoreApplication::sendEvent(view().window(), &focus);
    }
    QTest::mouseClick(view().window(), Qt::LeftButton, {}, second.toPoint());
    const auto* const focused = view().window()->activeFocusItem();
    EXPECT_TRUE(focused->contains(focused->mapFromScene(second)) && focused != &viewer());
}

TEST_F(WorkspaceViewTest, textBoxKeepsTheFocusWhileTheWindowIsInactive)
{
    const auto document = open(1);
    context().tools().selectTool(ToolType::TextInsert);
    key(Qt::Key_Escape); // closes the panel that opens with a file
    tap(place({200, 400}));
    type("one");
    const auto tell = [&](QEvent::Type type) {
        QFocusEvent focus(type);
        QCoreApplication::sendEvent(view().window(), &focus);
    };
    tell(QEvent::FocusOut);
    QTest::qWait(2100); // after this time, the page takes the focus from items that no longer need it
    tell(QEvent::FocusIn);
    type(" two");
    await(document->openEditors.finish());
    EXPECT_TRUE(viewer().hasActiveFocus()); // so that the keys turn pages again
    const auto texts = document->getPage(1)->searchAnnotations({});
    ASSERT_EQ(texts.size(), 1);
    EXPECT_EQ(texts.front()->contents(), "one\n two\n"); // `type` presses Enter after each text
}

TEST_F(WorkspaceViewTest, droppedDocumentsOpenAsCopies)
{
    const auto pages = rudu::PDFDoc::create();
    pages->appendPage(pages->createPage({0, 0, 100, 200}));
    write("cache/Plan.PDF", pages->saveToBuffer());
    write("cache/notes.txt", "not for this window");
    const auto drop = [&](const QStringList& names) {
        QMimeData data;
        QList<QUrl> urls;
        for (const QString& name : names)
            urls << QUrl::fromLocalFile(path("cache/" + name));
        data.setUrls(urls);
        QDragEnterEvent entering({600, 400}, Qt::CopyAction | Qt::LinkAction, &data, Qt::LeftButton, {});
        QCoreApplication::sendEvent(view().window(), &entering);
        QDropEvent dropping({600, 400}, Qt::CopyAction | Qt::LinkAction, &data, Qt::LeftButton, {});
        QCoreApplication::sendEvent(view().window(), &dropping);
        return entering.isAccepted();
    };
    EXPECT_FALSE(drop({"notes.txt"}));
    EXPECT_TRUE(drop({"notes.txt", "Plan.PDF"}));
    ASSERT_TRUE(waitUntil([&] { return workspace->documentVM() != nullptr; }));
    EXPECT_EQ(workspace->getDocCount(), 1);
    EXPECT_TRUE(workspace->documentVM()->contextDoc()->isTemporary()); // so that saving asks for a file name
}

TEST_F(WorkspaceViewTest, nameOfASlowFileIsShownUntilItIsOpen)
{
    struct SlowFile : FileWrapper {
        using FileWrapper::FileWrapper;
        TaskSource<> arrival;
        Task<std::unique_ptr<QIODevice>> openRead() override
        {
            co_await arrival.task();
            co_return co_await FileWrapper::openRead();
        }
    };
    const auto pages = rudu::PDFDoc::create();
    pages->appendPage(pages->createPage({0, 0, 100, 200}));
    write("cache/a.pdf", pages->saveToBuffer());
    const auto file = makeShared<SlowFile>(path("cache/a.pdf"), StorageType::External);
    const auto opening = workspace->openFile(UserFile::create(file));
    ASSERT_TRUE(waitUntil([&] { return workspace->runningOperations()->count() == 1; }));
    EXPECT_TRUE(waitUntil([&] { return item("work").isVisible(); }));
    EXPECT_EQ(item("work").property("text"), "Opening “a.pdf”");
    file->arrival.complete();
    await(opening);
    EXPECT_EQ(workspace->runningOperations()->count(), 0);
}

TEST_F(WorkspaceViewTest, atMostThreeRunningOperationsAreShown)
{
    open(1);
    std::deque<ScopedRelease> works;
    for (const auto* const name : {"1", "2", "3", "4", "5"})
        works.push_back(context().notifications().showProgress(name));
    const auto shown = [&] {
        QStringList names;
        for (const auto* const sign : item("work").parentItem()->childItems())
            if (sign->isVisible() && sign->objectName() == "work")
                names << sign->property("text").toString();
        return names;
    };
    EXPECT_TRUE(waitUntil([&] { return shown() == QStringList({"1", "2", "3"}); }));
    works.pop_front();
    EXPECT_EQ(shown(), QStringList({"2", "3", "4"}));
}

TEST_F(WorkspaceViewTest, runningOperationsDoNotCoverButtons)
{
    workspace->commandShowExplorer.execute();
    const auto work = context().notifications().showProgress(QStringLiteral("Opening “a report.pdf”"));
    const auto place = [&](const char* name) { return item(name).mapRectToScene(item(name).boundingRect()); };
    for (const int width : {1100, 480}) {
        resize(width, 700);
        ASSERT_TRUE(waitUntil([&] { return item("work").opacity() == 1; }));
        EXPECT_TRUE(waitUntil([&] { return !place("work").intersects(place("open")); })) << width;
    }
}

TEST_F(WorkspaceViewTest, panelsShowTheSelectedDocument)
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

TEST_F(WorkspaceViewTest, radialMenuSelectsToolsAndTheirThickness)
{
    open(1);
    auto& menu = item("radialMenu");
    const auto at = [&](int angle, double distance) {
        const double direction = qDegreesToRadians(angle - 90.0);
        return menu.mapToScene(QPointF(162, 162) + distance * QPointF(std::cos(direction), std::sin(direction)));
    };
    const auto tap = [&](const QPointF& point) {
        desk().mouseDown(point);
        desk().mouseUp(point);
    };
    const auto currentTool = [&] { return context().tools().currentTool().value(); };
    ASSERT_TRUE(waitUntil([&] { return item("disc").scale() == 1; })); // the menu is open at the first start
    tap(at(90, 80));
    EXPECT_EQ(currentTool()->type, ToolType::Pen2);
    takePictures(menu);
    desk().fingerDown(1, at(45, 145).toPoint()); // on the outer ring, which opens the settings of the tool
    desk().fingerUp(1, at(45, 145).toPoint());
    EXPECT_EQ(currentTool()->type, ToolType::Pen1);
    EXPECT_TRUE(item("customValue").isVisible());
    ASSERT_TRUE(waitUntil([&] { return item("page").scale() == 1; }));
    tap(at(180, 80));
    ASSERT_TRUE(waitUntil([&] { return item("customValue").hasActiveFocus(); }));
    type("7.5");
    EXPECT_EQ(currentTool()->thickness.value(), 7.5F);
    EXPECT_TRUE(viewer().hasActiveFocus());
    tap(at(180, 80));
    key(Qt::Key_3);
    tap(at(0, 0)); // a tap on the center applies the typed value
    EXPECT_EQ(currentTool()->thickness.value(), 3);
    EXPECT_TRUE(viewer().hasActiveFocus());
    tap(at(0, 0));
    ASSERT_TRUE(waitUntil([&] { return !item("disc").isVisible(); }));
    const auto before = currentTool();
    tap(at(0, 80)); // reaches the page, because the menu is closed
    EXPECT_EQ(currentTool(), before);

    const QPointF place = menu.mapToScene({162, 162});
    desk().mouseDown(place);
    desk().mouseMove(place - QPointF(60, 60));
    desk().mouseMove(place - QPointF(100, 80));
    EXPECT_EQ(menu.mapToScene({162, 162}), place - QPointF(100, 80)); // the menu follows the mouse
    desk().mouseUp(place - QPointF(100, 80));
    EXPECT_FALSE(item("disc").isVisible());
}

TEST_F(WorkspaceViewTest, radialMenuWorksWithTheArrowKeys)
{
    open(1);
    const auto& tool = context().tools().currentTool();
    item("centre").forceActiveFocus(Qt::TabFocusReason);
    key(Qt::Key_Up);
    key(Qt::Key_Right);
    key(Qt::Key_Right);
    key(Qt::Key_Return);
    EXPECT_EQ(tool.value()->type, ToolType::Pen2);
    key(Qt::Key_Left);
    key(Qt::Key_Up);
    key(Qt::Key_Return); // the focus is on the outer ring
    EXPECT_EQ(tool.value()->type, ToolType::Pen1);
    for (const Qt::Key pressed : {Qt::Key_Down, Qt::Key_Right, Qt::Key_Right, Qt::Key_Right, Qt::Key_Space})
        key(pressed);
    type("7.5");
    EXPECT_EQ(tool.value()->thickness.value(), 7.5F);
    item("centre").forceActiveFocus(Qt::TabFocusReason);
    for (const Qt::Key pressed : {Qt::Key_Up, Qt::Key_Right, Qt::Key_Right, Qt::Key_Right, Qt::Key_Return})
        key(pressed); // opens the ring with line widths
    for (const Qt::Key pressed : {Qt::Key_Right, Qt::Key_Right, Qt::Key_Return})
        key(pressed); // moves the focus from 6, at the top of the ring, to 7, and selects it
    EXPECT_EQ(tool.value()->thickness.value(), 7);
}

TEST_F(WorkspaceViewTest, longTouchOnTheRadialMenuSelectsNothing)
{
    open(1);
    const auto before = context().tools().currentTool().value();
    const auto hold = [&](const QPointF& fromCentre, bool isFinger) {
        const QPointF place = item("radialMenu").mapToScene(QPointF(162, 162) + fromCentre);
        isFinger ? desk().fingerDown(1, place.toPoint()) : desk().mouseDown(place);
        QTest::qWait(QGuiApplication::styleHints()->mousePressAndHoldInterval() + 100);
        isFinger ? desk().fingerUp(1, place.toPoint()) : desk().mouseUp(place);
    };
    for (const QPointF part :
        {QPointF(-57, -57), QPointF(0, -145), QPointF(0, 0)}) { // the eraser, the outer ring and the center
        hold(part, true);
        EXPECT_EQ(context().tools().currentTool().value(), before);
        EXPECT_TRUE(item("disc").isEnabled());
        EXPECT_TRUE(item("expand270").isVisible()) << "the menu shows another page of tools";
    }
    hold({0, 0}, false); // a slow click with a mouse presses the button
    EXPECT_FALSE(item("disc").isEnabled());
}

TEST_F(WorkspaceViewTest, doubleTapMovesTheRadialMenuToTheFinger)
{
    open(1);
    context().settings().doubleTapAction.set(DoubleTapAction::Menu);
    const QPoint place(500, 300);
    const auto isFetched = [&] {
        for (int i = 0; i < 2; ++i) {
            desk().fingerDown(1, place);
            desk().fingerUp(1, place);
        }
        const QPointF way = item("radialMenu").mapToScene({162, 162}) - place;
        return way.manhattanLength() <= 4;
    };
    EXPECT_TRUE(waitUntil(isFetched)); // repeated, because the first two taps may be too far apart on a busy computer
}

TEST_F(WorkspaceViewTest, popUpGetsTouchesAfterOneDuringItsFadeOut)
{
    open(1);
    key(Qt::Key_Escape); // closes the panel that opens with a file
    const auto* const controls = item("zoomLevel").parentItem()->parentItem();
    constexpr int writingHand = 9; // id of a touch by the hand that holds the pen
    desk().pen(QEvent::TabletMove, {100, 500}, Qt::NoButton);
    desk().fingerDown(writingHand, {150, 550});
    const auto otherHand = [&] {
        auto fingers = desk().fingers();
        fingers.stationary(writingHand);
        return fingers;
    };
    const QPoint beside(600, 400);
    for (const int finger : {1, 3}) {
        press("zoomLevel");
        ASSERT_TRUE(controls->property("isUsed").toBool());
        otherHand().press(finger, beside).commit();
        otherHand().release(finger, beside).commit();
        otherHand().press(finger + 1, beside).commit();
        EXPECT_TRUE(waitUntil([&] { return !controls->property("isUsed").toBool(); }));
        otherHand().release(finger + 1, beside).commit();
    }
}

TEST_F(WorkspaceViewTest, touchThatClosesAPanelDoesNotDraw)
{
    const auto document = open(1);
    context().tools().selectTool(ToolType::Pen1);
    context().settings().useTouchToAnnotate.set(true);
    const auto isOpen = [&] { return workspace->menuVM()->visibilityState.value() == MainMenuVisibility::Full; };
    auto* const window = view().window();
    press("pages");
    desk().fingerDown(1, {600, 400});
    desk().fingers().stationary(1).press(2, {700, 400}, window).commit();
    for (int x = 710; x < 800; x += 10) {
        desk().fingers().stationary(1).move(2, {x, 400}, window).commit();
        desk().frame();
    }
    EXPECT_TRUE(isOpen());
    desk().fingers().release(1, {600, 400}, window).release(2, {790, 400}, window).commit();
    EXPECT_FALSE(isOpen());
    await(document->lockEdits()).release();
    EXPECT_TRUE(document->getPage(1)->searchAnnotations({}).empty());

    press("pages");
    desk().fingerDown(1, {600, 700});
    desk().penMove({450, 300}); // shows that the touch came from the hand that holds the pen
    desk().pen(QEvent::TabletLeaveProximity, {450, 300});
    QTest::qWait(600);
    desk().fingerUp(1, {600, 700});
    EXPECT_TRUE(isOpen());
}

TEST_F(WorkspaceViewTest, popUpIsClosedByAFingerButNotByThePalm)
{
    open(1);
    key(Qt::Key_Escape); // closes the panel that opens with a file
    press("zoomLevel");
    const auto* const controls = item("zoomLevel").parentItem()->parentItem();
    const auto isOpen = [&] { return controls->property("isUsed").toBool(); };
    ASSERT_TRUE(isOpen());
    desk().fingerDown(1, {600, 700});
    desk().penMove({450, 300});
    desk().pen(QEvent::TabletLeaveProximity, {450, 300});
    QTest::qWait(600);
    desk().fingerUp(1, {600, 700});
    EXPECT_TRUE(isOpen());
    desk().fingerDown(2, {600, 400});
    desk().fingerUp(2, {600, 400});
    EXPECT_TRUE(waitUntil([&] { return !isOpen(); }));
}

TEST_F(WorkspaceViewTest, strokeAfterClosingAPopUpIsDrawn)
{
    const auto document = open(1);
    key(Qt::Key_Escape); // closes the panel that opens with a file
    context().tools().selectTool(ToolType::Pen1);
    press("zoomLevel");
    const auto* const controls = item("zoomLevel").parentItem()->parentItem();
    const auto write = [&](const QPointF& begin) {
        desk().penDown(begin);
        desk().penMove(begin + QPointF(0, 15));
        desk().penUp(begin + QPointF(0, 15));
    };
    write({600, 400});
    ASSERT_TRUE(waitUntil([&] { return !controls->property("isUsed").toBool(); }));
    write({610, 400}); // a second stroke, shortly after the one that has closed the menu
    EXPECT_TRUE(waitUntil([&] { return !document->getPage(1)->searchAnnotations({}).empty(); }));
}

TEST_F(WorkspaceViewTest, palmNeitherScrollsNorInterruptsAStroke)
{
    const auto document = open(3);
    context().tools().selectTool(ToolType::Pen1);
    const auto annotations = [&] { return document->getPage(1)->searchAnnotations({}); };
    press("pages"); // the stroke closes the open panel, and is kept
    desk().fingerDown(1, {600, 700});
    desk().fingerMove(1, {600, 690});
    desk().pen(QEvent::TabletEnterProximity, {450, 300});
    EXPECT_EQ(workspace->menuVM()->visibilityState.value(), MainMenuVisibility::Full)
        << "the panel closed before the pen touched the page";
    desk().penDown({450, 300});
    const Point2D place = viewer().scrollOffset();
    for (int step = 1; step <= 10; ++step) {
        desk().penMove({450.0 + 15 * step, 300});
        desk().fingerMove(1, {600, 690 - 20 * step});
        if (step == 5)
            desk().fingerDown(2, {700, 650});
        desk().frame();
    }
    desk().fingerUp(2, {700, 650});
    desk().penUp({600, 300});
    desk().pen(QEvent::TabletLeaveProximity, {600, 300});
    desk().fingerUp(1, {600, 490});
    EXPECT_NE(workspace->menuVM()->visibilityState.value(), MainMenuVisibility::Full);
    ASSERT_TRUE(waitUntil([&] { return !annotations().empty(); }));
    EXPECT_NEAR(annotations().front()->bounds().width() * viewer().displayScale(), 150, 10);
    EXPECT_EQ(viewer().scrollOffset(), place);

    // After the pen has left, a finger scrolls the page and does not draw.
    const auto isMoved = [&] {
        desk().fingerDown(1, {600, 600});
        for (int y = 580; y >= 400; y -= 20) {
            desk().fingerMove(1, {600, y});
            desk().frame();
        }
        desk().fingerUp(1, {600, 400});
        return viewer().scrollOffset().y > place.y + 100;
    };
    EXPECT_TRUE(waitUntil(isMoved));
    EXPECT_EQ(annotations().size(), 1);
}

TEST_F(WorkspaceViewTest, strokesFollowTheRulerOnARotatedPage)
{
    const auto document = open(1);
    await(document->rotatePages({document->getPage(1)}, RotationDirection::Clockwise));
    context().tools().selectTool(ToolType::Pen1);
    workspace->protractor()->protractorAngle.set(Angle::fromDegrees(30));
    press("protractor");
    ASSERT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("inset"); }));
    takePictures();
    const QPointF middle = item("inset").mapToScene(item("inset").boundingRect().center());
    const auto besideTheRuler = [&](double along, double beside) {
        const Point2D way = Angle::fromDegrees(-30).unitPoint();
        return middle + QPointF(way.x * along - way.y * beside, way.y * along + way.x * beside);
    };
    desk().mouseDown(besideTheRuler(170, 8));
    desk().mouseMove(besideTheRuler(200, -30));
    desk().mouseMove(besideTheRuler(230, 40));
    desk().mouseUp(besideTheRuler(260, 5));
    const auto annotations = [&] { return document->getPage(1)->searchAnnotations({}); };
    ASSERT_TRUE(waitUntil([&] { return annotations().size() == 1; }));
    const auto ink = std::dynamic_pointer_cast<IPdfPath>(annotations().front());
    const auto toPage = [&](const QPointF& point) {
        return viewer().transformDocViewPointToPagePoint(toPortable(viewer().mapFromScene(point)), 1);
    };
    const Line2D ruler(toPage(middle), toPage(besideTheRuler(100, 0)));
    for (const PathFigure2D& figure : ink->inkPaths().figures)
        EXPECT_LE(ruler.project(figure.startPoint).distanceTo(figure.startPoint), 1.1); // half of the line width
    EXPECT_GT(ink->bounds().height(), 20);

    // The ruler ends at the center, so this stroke is not straightened.
    drag(besideTheRuler(-200, 8), besideTheRuler(-200, -30));
    ASSERT_TRUE(waitUntil([&] { return annotations().size() == 2; }));
    const Point2D end = toPage(besideTheRuler(-200, -30));
    EXPECT_LT(annotations().back()->bounds().center().distanceTo(end), 30);
    EXPECT_GT(std::max(annotations().back()->bounds().width(), annotations().back()->bounds().height()), 20);

    press("inset");
    EXPECT_TRUE(waitUntil([&] { return !workspace->protractor()->isProtactorActive().value(); }));
}

TEST_F(WorkspaceViewTest, protractorStaysInsideTheView)
{
    open(1);
    press("protractor");
    ASSERT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("inset"); }));
    const auto middle = [&] { return item("inset").mapToScene(item("inset").boundingRect().center()); };
    const QPointF before = middle();
    drag(before, before + QPointF(300, 100));
    EXPECT_EQ(middle(), before + QPointF(300, 100));
    resize(600, 400);
    const QPointF corner = viewer().mapToScene({viewer().width(), viewer().height()});
    EXPECT_EQ(middle(), corner);
    press("protractor"); // hides the protractor, and the next press shows it again
    EXPECT_TRUE(waitUntil([&] { return !view().findChild<QQuickItem*>("inset"); }));
    press("protractor");
    ASSERT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("inset"); }));
    EXPECT_EQ(middle(), corner);
}

TEST_F(WorkspaceViewTest, protractorOpensNextToTheRadialMenu)
{
    open(1);
    resize(640, 480); // so small that the radial menu covers the center of the window
    layOut();
    press("protractor");
    ASSERT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("inset"); }));
    press("inset");
    EXPECT_TRUE(waitUntil([&] { return !workspace->protractor()->isProtactorActive().value(); }));
}

TEST_F(WorkspaceViewTest, protractorShowsTheSmallerAngle)
{
    struct Case {
        double degrees;
        bool isPrecise;
        const char* label;
    };
    const auto document = open(2);
    press("protractor");
    ASSERT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("angle"); }));
    auto& protractor = *workspace->protractor();
    for (const auto& [degrees, isPrecise, label] : std::vector<Case>{{300.3, true, "59.7°"}, {300.3, false, "60°"},
             {-90, false, "90°"}, {180, true, "180.0°"}, {359.7, false, "0°"}, {725.25, true, "5.3°"}}) {
        protractor.isProtractorPrecise.set(isPrecise);
        protractor.protractorAngle.set(Angle::fromDegrees(degrees));
        EXPECT_EQ(item("angle").property("text").toString(), QString(label)) << degrees;
    }

    // The ruler uses the scale of the current page.
    const auto scaled = DataViewport::createFrom(document->getPage(2), false);
    scaled->setMeasurement(DataMeasure::createNew(1, LengthUnit::Inches, 2, LengthUnit::Feet, 2));
    await(document->calibratePages({scaled}));
    workspace->changePage(2);
    const auto& ruler = *view().findChild<PageMeasure*>();
    EXPECT_TRUE(waitUntil([&] { return ruler.pageCalibration().getString(72) == "2.00ft"; }));
}

TEST_F(WorkspaceViewTest, signaturesAndTourOpenFromTheSettings)
{
    key(Qt::Key_Comma, Qt::ControlModifier);
    const auto settings = std::dynamic_pointer_cast<SettingsViewModel>(workspace->overlayVM());
    ASSERT_TRUE(settings);
    settings->activatePart(ViewType::Annotation);
    press("signatures");
    ASSERT_TRUE(workspace->dialogVM());
    press("create");
    ASSERT_TRUE(waitUntil([&] { return item("name").hasActiveFocus(); }));
    key(Qt::Key_Escape); // only closes the form for a new signature, not the dialog
    EXPECT_TRUE(waitUntil([&] { return item("create").isVisible(); }));
    EXPECT_TRUE(workspace->dialogVM());
    key(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return !workspace->dialogVM(); }));

    settings->activatePart(ViewType::Help);
    press("tour");
    key(Qt::Key_Right);
    EXPECT_EQ(workspace->overlayVM()->property("screenIndex"), 1);
    press("skip");
    EXPECT_NE(workspace->overlayVM()->id(), int(ViewType::Walkthrough));
}
