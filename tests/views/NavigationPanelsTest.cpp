#include "ViewFixture.h"

#include <document/DataShapes.h>
#include <drawing/Conversions.h>
#include <pdf/PdfRuduRasterizer.h>
#include <platform/FileWrapper.h>
#include <presentation/dialogs/ImportPagesFormViewModel.h>
#include <presentation/dialogs/MarkupFilterFormViewModel.h>
#include <presentation/workspace/WorkspaceViewModel.h>
#include <QAccessible>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>
#include <QTest>
#include <QtGui/private/qguiapplication_p.h>
#include <support/PresentationFixture.h>
#include <support/TextPdf.h>
#include <viewer/DocumentViewer.h>

namespace {

// Returns the texts that screen readers read automatically during the action.
QStringList notificationsDuring(const std::function<void(const QStringList& heard)>& action)
{
    static QStringList heard;
    heard.clear();
    auto& desktop = *QGuiApplicationPrivate::platformIntegration()->accessibility();
    desktop.setActive(true);
    const auto before = QAccessible::installUpdateHandler([](QAccessibleEvent* event) {
        auto* const told = event->type() == QAccessible::ObjectShow ? event->accessibleInterface() : nullptr;
        if (told && told->role() == QAccessible::Notification && !told->state().invisible)
            heard << told->text(QAccessible::Name);
    });
    action(heard);
    QAccessible::installUpdateHandler(before);
    desktop.setActive(false);
    return heard;
}

// Shows the panels for navigation next to a document.
class NavigationPanelsTest : public ViewTest {
protected:
    NavigationPanelsTest()
    {
        resize(1100, 760);
        std::vector<QByteArray> lines(12);
        for (const int page : {2, 3, 7, 11})
            lines.at(page - 1) = "Nothing has ever grown in the corner under the pear tree, except for ferns.";
        write("cache/plan.pdf", textPdf(lines));
        const auto file = makeShared<FileWrapper>(path("cache/plan.pdf"), StorageType::External);
        document = await(context().documents().createAndSelectContextDoc("Garden plan", 1, file)).result;
        show(*workspace);
        view().window()->requestActivate(); // required for shortcuts
        EXPECT_TRUE(QTest::qWaitForWindowActive(view().window()));
        EXPECT_TRUE(waitUntil([&] { return document->view() && viewer().layout(); }));
        viewer().forceActiveFocus();
    }
    ~NavigationPanelsTest() override
    {
        hide();
        await(workspace->disposeAsync());
    }

    DocumentViewer& viewer() { return dynamic_cast<DocumentViewer&>(item("viewer")); }
    DocNavigationVM& navigation() { return *workspace->documentVM()->navigationTools(); }
    // Opens a panel with its shortcut, and waits until it shows the given number of rows.
    QQuickItem& open(Qt::Key key, const char* list, int rows)
    {
        QTest::keyClick(view().window(), key, Qt::ControlModifier);
        const auto found = [&] { return view().findChild<QQuickItem*>(list); };
        const auto isSlidOut = [&] { return item("panel").parentItem()->width() >= item("panel").width(); };
        const bool isShown = waitUntil([&] { return found() && found()->property("count") == rows && isSlidOut(); });
        if (!isShown)
            throw Error(QStringLiteral("'%1' does not show %2 rows.").arg(list).arg(rows));
        view().window()->grabWindow(); // makes the list place its rows
        return *found();
    }
    QQuickItem& panel() { return *item("panel").property("content").value<QQuickItem*>(); }
    void takePanelPictures()
    {
        takePictures(panel());
        takePictures(*panel().findChild<QQuickItem*>("part")->property("content").value<QQuickItem*>());
    }

    std::shared_ptr<IPdfBookmark> bookmark(
        const char* title, int page, const std::shared_ptr<IPdfBookmark>& parent = nullptr)
    {
        const auto record = std::make_shared<DataBookmark>();
        record->setTitle(title);
        record->setTargetPage(document->getPage(page));
        record->setParent(parent);
        record->setIndex(-1);
        return await(document->addBookmark(record));
    }
    void mark(int page, const std::shared_ptr<DataMarkupBase>& record)
    {
        record->setPage(document->getPage(page));
        record->setAuthor("Jana Novak");
        await(document->addAnnotation(record));
    }
    AppContext& startWithStorage()
    {
        auto services = this->services();
        services.fileService = storage;
        return start(std::move(services));
    }

    const std::shared_ptr<PickingStorage> storage = std::make_shared<PickingStorage>();
    std::shared_ptr<ContextDoc> document;
    const std::shared_ptr<WorkspaceViewModel> workspace = makeShared<WorkspaceViewModel>(
        PresentationServices{nullptr, nullptr, nullptr, std::make_shared<PdfRuduRasterizer>(2)}, startWithStorage());
};

} // namespace

TEST_F(NavigationPanelsTest, textSearchWorksWithoutAPointer)
{
    workspace->commandSetZoom.execute(130);
    viewer().layout()->stop();
    const double scale = viewer().displayScale();
    open(Qt::Key_F, "hits", 0);
    ASSERT_TRUE(waitUntil([&] { return item("query").hasActiveFocus(); }));
    for (const char letter : {'p', 'e', 'a', 'r'})
        QTest::keyClick(view().window(), letter);
    workspace->changePage(4); // the next hit is on page 7
    QTest::keyClick(view().window(), Qt::Key_Return);
    EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == 7; }));
    EXPECT_TRUE(waitUntil([&] { return item("hits").property("count") == 4; }));
    QTest::keyClick(view().window(), Qt::Key_Return, Qt::ShiftModifier);
    EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == 3; }));
    viewer().layout()->stop();
    EXPECT_EQ(viewer().displayScale(), scale);
    const auto panel = std::dynamic_pointer_cast<DocumentSearchViewModel>(navigation().parts->selectedItem.value());
    const Rectangle2D region = panel->results.at(1).lines.front();
    const auto place = viewer().transformPagePointToDocViewPoint(region.topRight() - Point2D(1, 1), 3);
    EXPECT_TRUE(waitUntil([&] {
        const QColor colour = view().window()->grabWindow().pixelColor(viewer().mapToScene(toQt(place)).toPoint());
        return colour.blue() > colour.red() + 50;
    })) << "the result is not visible or not highlighted";
    takePanelPictures();

    item("matchCase").forceActiveFocus();
    press("matchCase");
    EXPECT_TRUE(waitUntil([&] { return panel->selectedIndex() < 0; }))
        << "the results of the previous search are still shown";
    viewer().forceActiveFocus();
    open(Qt::Key_F, "hits", 4);
    EXPECT_TRUE(waitUntil([&] { return item("query").hasActiveFocus(); }))
        << "the search field of an open panel did not get the focus";
}

TEST_F(NavigationPanelsTest, searchFieldGetsTheFocusOnlyWhenTheUserOpensIt)
{
    workspace->menuVM()->commandShowBookmarks.execute();
    ASSERT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("searchTab"); }));
    viewer().forceActiveFocus();
    QTest::qWait(400); // waits for the animation of the panel
    press("searchTab");
    const auto isSearching = [&] {
        const auto* const query = view().findChild<QQuickItem*>("query");
        return query && query->hasActiveFocus();
    };
    EXPECT_TRUE(waitUntil(isSearching)) << "a click on the tab did not focus the search field";
    press("navigation");
    EXPECT_TRUE(waitUntil([&] { return !isSearching(); }));
    press("navigation");
    EXPECT_TRUE(waitUntil(isSearching)) << "opening the panel did not focus the search field";

    viewer().forceActiveFocus();
    const QPointer<QQuickItem> before = &item("query");
    const auto file = makeShared<FileWrapper>(path("cache/plan.pdf"), StorageType::External);
    await(context().documents().createAndSelectContextDoc("Another plan", 1, file));
    ASSERT_TRUE(waitUntil([&] { return !before && view().findChild<QQuickItem*>("query"); }));
    QTest::qWait(50);
    EXPECT_TRUE(viewer().hasActiveFocus()) << "the next document did not get the focus";
}

TEST_F(NavigationPanelsTest, bookmarksCanBeExpandedAndShowTheirPages)
{
    const auto places = bookmark("What goes where", 1);
    bookmark("Along the wall", 2, places);
    const auto beds = bookmark("The three beds", 3, places);
    for (const auto& [title, page] : {std::pair{"Spring", 3}, {"Summer", 4}, {"Autumn", 5}})
        bookmark(title, page, beds);
    bookmark("Water", 7);
    bookmark("What it costs, as far as anybody can tell before the first year is over", 10);
    auto& list = open(Qt::Key_B, "bookmarks", 3);
    QTest::keyClick(view().window(), Qt::Key_Down);
    QTest::keyClick(view().window(), Qt::Key_Enter);
    EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == 7; }));
    press("expansion");
    ASSERT_TRUE(waitUntil([&] { return item("expansion").property("checked").toBool(); }));
    const auto panel = std::dynamic_pointer_cast<BookmarksViewModel>(navigation().parts->selectedItem.value());
    panel->commandExpandAll.execute();
    EXPECT_TRUE(waitUntil([&] { return list.property("count") == 8; }));
    workspace->changePage(4);
    panel->commandSyncCurrentPage.execute();
    EXPECT_EQ(panel->selectedBookmark()->name(), "Summer");
    takePanelPictures();

    viewer().forceActiveFocus();
    open(Qt::Key_B, "bookmarks", 8);
    EXPECT_TRUE(waitUntil([&] { return list.hasActiveFocus(); })) << "the list did not get the focus";
}

// A ListView updates its `count` late. Until then, the message for an empty list must stay hidden, because screen
// readers read a message as soon as it appears.
TEST_F(NavigationPanelsTest, screenReadersDoNotReadThatAFilledListIsEmpty)
{
    bookmark("Water", 7);
    open(Qt::Key_B, "bookmarks", 1);
    press("searchTab");
    const auto heard = notificationsDuring([&](const auto&) {
        press("bookmarksTab");
        EXPECT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("bookmarks"); }));
    });
    EXPECT_EQ(heard, QStringList());
}

// While a search is running, screen readers must read neither an intermediate number nor that nothing was found.
TEST_F(NavigationPanelsTest, screenReadersReadTheNumberOfResultsOnce)
{
    open(Qt::Key_F, "hits", 0);
    const auto panel = std::dynamic_pointer_cast<DocumentSearchViewModel>(navigation().parts->selectedItem.value());
    QStringList expected;
    const auto heard = notificationsDuring([&](const QStringList& heard) {
        for (const char* const query : {"pear", "ferns"}) {
            panel->setQuery(query);
            panel->commandSearch.execute();
            expected << "4 found";
            EXPECT_TRUE(waitUntil([&] { return heard.size() >= expected.size(); }));
        }
    });
    EXPECT_EQ(heard, expected);
}

// If the user changes the options during a search, results are removed that the list has not shown yet.
TEST_F(NavigationPanelsTest, searchCanBeRestartedWhileResultsArrive)
{
    open(Qt::Key_F, "hits", 0);
    const auto panel = std::dynamic_pointer_cast<DocumentSearchViewModel>(navigation().parts->selectedItem.value());
    panel->setQuery("e"); // has more results than the list can show at once
    panel->commandSearch.execute();
    open(Qt::Key_F, "hits", 48);
    const auto hits = panel->results.items();
    for (int i = 0; i < 5; ++i) {
        panel->results.clear();
        panel->results.addRange(hits);
        panel->commandSearch.execute();
        open(Qt::Key_F, "hits", 48);
    }
}

TEST_F(NavigationPanelsTest, emptyBookmarkListPassesTheFocusOn)
{
    open(Qt::Key_B, "bookmarks", 0);
    EXPECT_TRUE(waitUntil([&] { return panel().findChild<QQuickItem*>("add")->hasActiveFocus(); }));
    viewer().forceActiveFocus();
    bookmark("Water", 7);
    auto& list = open(Qt::Key_B, "bookmarks", 1);
    EXPECT_TRUE(waitUntil([&] { return list.hasActiveFocus(); }));
}

TEST_F(NavigationPanelsTest, clickInTheAnnotationListShowsThePage)
{
    const auto cloud = std::make_shared<DataRectangle>();
    cloud->setIsCloudy(true);
    const auto line = std::make_shared<DataLine>();
    line->setLine({{100, 100}, {200, 200}});
    int page = 1;
    for (const auto& [record, color] : std::initializer_list<std::pair<std::shared_ptr<DataShapeBase>, quint32>>{
             {cloud, 0xFFBA78E6}, {std::make_shared<DataEllipse>(), 0xFFC14522}, {line, 0xFF1B3F8F}}) {
        record->setStrokeColor(color);
        record->setStrokeThickness(2);
        record->setBounds({100, 100, 200, 200});
        mark(page += 2, record);
    }
    auto& list = open(Qt::Key_H, "markup", 3);
    const auto panel = std::dynamic_pointer_cast<MarkupHistoryViewModel>(navigation().parts->selectedItem.value());
    const int middle = panel->results.at(1)->pageNumber(); // the order of the results depends on the current time
    press(row("markup", 1));
    EXPECT_TRUE(waitUntil([&] { return workspace->currentPage() == middle; }));
    takePanelPictures();
    takePictures(item("markupFilter"));
    const auto form = makeShared<MarkupFilterFormViewModel>(QStringList{"All authors", "Jana Novak"}, MarkupFilter());
    form->setIsDateFilterEnabled(true);
    EXPECT_TRUE(list.isVisible());
    hide();
    resize(480, 560);
    show(*form);
    takePictures();
    press("from");
    QTest::qWait(300);
    takePictures();
    press("submit");
}

TEST_F(NavigationPanelsTest, spaceSelectsPagesOfAnotherDocumentAndEnterCopiesThem)
{
    write("cache/other.pdf", textPdf({"Beds", "Water"}));
    storage->pick = makeShared<FileWrapper>(path("cache/other.pdf"), StorageType::External);
    const auto form = makeShared<ImportPagesFormViewModel>(context(), document, 2);
    hide();
    show(*form);
    press("pick");
    ASSERT_TRUE(waitUntil([&] { return item("grid").property("count") == 2; }));
    layOut();
    row("grid", 1).forceActiveFocus();
    QTest::keyClick(view().window(), Qt::Key_Space);
    EXPECT_EQ(item("import").property("text"), "Copy 1 Page");
    QTest::keyClick(view().window(), Qt::Key_Return);
    EXPECT_TRUE(waitUntil([&] { return form->task().isDone(); }));
    EXPECT_EQ(document->pageCount.value(), 13u);
    QTest::qWait(500); // Qt crashes if a view is deleted during an animation that a Behavior has started
    hide();
    await(form->disposeAsync());
}

TEST_F(NavigationPanelsTest, selectedPagesOfAnotherDocumentAreCopied)
{
    write("cache/other.pdf", textPdf({"Beds", "Water", "Costs", "Help", "Ferns", "Pears", "Plums"}));
    storage->pick = makeShared<FileWrapper>(path("cache/other.pdf"), StorageType::External);
    const auto form = makeShared<ImportPagesFormViewModel>(context(), document, 2);
    hide();
    resize(480, 760);
    show(*form);
    press("pick");
    ASSERT_TRUE(waitUntil([&] { return item("grid").property("count") == 7; }));
    layOut();
    for (const int index : {1, 3, 4})
        press(row("grid", index));
    EXPECT_EQ(item("import").property("text"), "Copy 3 Pages");
    QTest::qWait(500); // waits for the thumbnails
    takePictures();
    press("import");
    EXPECT_TRUE(waitUntil([&] { return form->task().isDone(); }));
    EXPECT_EQ(document->pageCount.value(), 15u);
    hide();
    await(form->disposeAsync());
}
