#include "DocVMFixture.h"

#include <platform/FileWrapper.h>
#include <presentation/dialogs/BookmarkFormViewModel.h>
#include <random>
#include <support/Poppler.h>
#include <support/Qpdf.h>
#include <support/TextPdf.h>

namespace {

// Tests the panels for navigation in an open document.
class NavigationTest : public DocVMTest {
protected:
    template <class Part> std::shared_ptr<Part> open(DocVM& document, DocNavigationVM::PartIndex part)
    {
        const auto navigation = document.navigationTools();
        await(navigation->activate());
        navigation->parts->selectedIndex.set(part);
        return std::dynamic_pointer_cast<Part>(navigation->parts->selectedItem.value());
    }
    template <class Form> std::shared_ptr<Form> dialog()
    {
        const auto& shown = main.modal().current();
        EXPECT_TRUE(waitUntil([&] { return std::dynamic_pointer_cast<Form>(shown.value()) != nullptr; }));
        return std::dynamic_pointer_cast<Form>(shown.value());
    }

    std::shared_ptr<IPdfBookmark> bookmark(
        DocVM& document, const char* title, int page, const std::shared_ptr<IPdfBookmark>& parent = nullptr)
    {
        const auto record = std::make_shared<DataBookmark>();
        record->setTitle(title);
        record->setTargetPage(document.getPage(page));
        record->setParent(parent);
        record->setIndex(-1);
        return await(document.addBookmark(record));
    }
    // Returns the visible nodes with their pages, such as "a-1 b-2(c-3)". Children are in brackets.
    static QString shown(const TreeNodeBase& parent)
    {
        QStringList texts;
        for (const auto& node : parent.items()) {
            const auto& item = static_cast<const BookmarksItemViewModel&>(*node);
            QString text = item.name() + '-' + QString::number(item.targetPageNumber());
            if (item.hasChildren())
                text += item.isExpanded() ? '(' + shown(item) + ')' : QStringLiteral("+");
            texts << text;
        }
        return texts.join(' ');
    }
    // Returns the bookmarks in the same format, as another program reads them from the saved file.
    QString saved(DocVM& document)
    {
        write("cache/saved.pdf", "nothing yet");
        await(document.contextDoc()->copyTo(makeShared<FileWrapper>(path("cache/saved.pdf"), StorageType::External)));
        return poppler::bookmarks(read("cache/saved.pdf"));
    }
    static std::shared_ptr<BookmarksItemViewModel> find(const BookmarksViewModel& panel, const QString& name)
    {
        for (const auto& node : panel.bookmarks->getExpandedFlattenedCollection())
            if (node->name() == name)
                return std::dynamic_pointer_cast<BookmarksItemViewModel>(node);
        return nullptr;
    }
    bool shows(const BookmarksViewModel& panel, const char* expected)
    {
        const bool isShown = waitUntil([&] { return shown(*panel.bookmarks) == expected; });
        EXPECT_TRUE(isShown) << shown(*panel.bookmarks).toStdString();
        return isShown;
    }
};

} // namespace

// Executes random operations, and compares the flat list with the tree after each of them.
TEST(TreeTest, flatListContainsExactlyTheVisibleNodes)
{
    const auto root = makeShared<TreeRoot>();
    std::vector<TreeNodeBase::Node> all;
    int heard = 0;
    const auto listening = root->nodeChanged.subscribe([&](TreeNodeBase&, const QString&) { ++heard; });
    const std::function<void(const TreeNodeBase&, TreeNodeBase::Nodes&)> collect = [&](const auto& parent, auto& to) {
        for (const auto& node : parent.items()) {
            EXPECT_EQ(node->level(), parent.level() + 1);
            to.push_back(node);
            if (node->isExpanded())
                collect(*node, to);
        }
    };
    std::mt19937 random(3);
    for (int step = 0; step < 400; ++step) {
        const auto any = [&] { return all.empty() ? nullptr : all[random() % all.size()]; };
        TreeNodeBase& place = any() && random() % 3 ? *any() : *root;
        const auto node = makeShared<TreeNodeBase>();
        switch (random() % 7) {
        case 0:
            if (const auto gone = any())
                root->removeAny(gone);
            break;
        case 1:
            if (const auto opened = any())
                opened->setIsExpanded(!opened->isExpanded());
            break;
        case 2:
            root->expandAll(random() % 2);
            break;
        case 3: // inserts a node that already has children and is expanded
            node->insert(0, {makeShared<TreeNodeBase>(), makeShared<TreeNodeBase>()});
            node->setIsExpanded(true);
            [[fallthrough]];
        default:
            place.insert(int(random() % (place.count() + 1)), node);
            all.push_back(node);
        }
        TreeNodeBase::Nodes visible;
        collect(*root, visible);
        ASSERT_EQ(root->flattenedCollection().items(), visible) << "after step " << step;
    }
    heard = 0;
    all.back()->setName("deep down");
    EXPECT_EQ(heard, all.back()->root() ? 1 : 0);
}

TEST_F(NavigationTest, bookmarksKeepTheirPositionAndPage)
{
    DocVM& document = show(9);
    bookmark(document, "a", 2);
    bookmark(document, "b", 5);
    const auto panel = open<BookmarksViewModel>(document, DocNavigationVM::Bookmarks);
    ASSERT_TRUE(shows(*panel, "a-2 b-5"));

    const auto add = [&](DelegateCommand<>& command, const char* after, const char* name, int page) {
        panel->commandSelect.execute(find(*panel, after));
        command.execute();
        const auto form = dialog<BookmarkFormViewModel>();
        form->setBookmarkTitle(name);
        form->setBookmarkPageNumber(page);
        form->commandSubmit.execute();
        EXPECT_TRUE(waitUntil([&] { return panel->selectedBookmark() && panel->selectedBookmark()->name() == name; }));
    };
    add(panel->commandCreateAfter, "a", "x", 3);
    add(panel->commandCreateInside, "b", "y", 6);
    EXPECT_TRUE(shows(*panel, "a-2 x-3 b-5(y-6)"));
    EXPECT_EQ(saved(document), "a-2 x-3 b-5(y-6)");

    await(document.getDataEditor()->createPages(PagesAddArgs(1, 1, PaperSize(PageType::USLetter), 0xFFFFFFFF)));
    EXPECT_TRUE(shows(*panel, "a-3 x-4 b-6(y-7)"));
    panel->commandSelect.execute(find(*panel, "a"));
    panel->commandEdit.execute();
    const auto form = dialog<BookmarkFormViewModel>();
    EXPECT_EQ(form->bookmarkPageNumber(), 3);
    form->setBookmarkTitle("beds");
    form->commandSubmit.execute();
    EXPECT_TRUE(shows(*panel, "beds-3 x-4 b-6(y-7)"));
    EXPECT_EQ(saved(document), "beds-3 x-4 b-6(y-7)");

    await(document.getDataEditor()->undo()); // undo in the document must not collapse the nodes
    EXPECT_TRUE(shows(*panel, "a-3 x-4 b-6(y-7)"));

    dialogs->answers = {true};
    panel->commandSelect.execute(find(*panel, "b"));
    panel->commandDelete.execute();
    EXPECT_TRUE(shows(*panel, "a-3 x-4"));
    EXPECT_TRUE(waitUntil([&] { return !panel->selectedBookmark() && !panel->commandDelete.isEnabled(); }));
}

// If the rows were removed one by one, a hundred thousand bookmarks would block the window for minutes.
TEST_F(NavigationTest, deletingAPageRemovesAdjacentBookmarksAtOnce)
{
    DocVM& document = show(4);
    for (const auto& [title, page] : {std::pair{"a", 2}, {"b", 2}, {"c", 1}, {"d", 2}, {"e", 2}, {"f", 3}, {"g", 2}})
        bookmark(document, title, page);
    const auto panel = open<BookmarksViewModel>(document, DocNavigationVM::Bookmarks);
    ASSERT_TRUE(shows(*panel, "a-2 b-2 c-1 d-2 e-2 f-3 g-2"));
    int changes = 0;
    const auto listening = panel->bookmarks->flattenedCollection().changed.subscribe([&](const auto&) { ++changes; });
    await(document.getDataEditor()->deletePages(std::vector{document.getPage(2)}));
    EXPECT_TRUE(shows(*panel, "c-1 f-2"));
    EXPECT_EQ(changes, 3);
}

TEST_F(NavigationTest, selectedBookmarkFollowsTheCurrentPage)
{
    DocVM& document = show(10);
    const auto chapter = bookmark(document, "two", 2);
    bookmark(document, "five", 5, chapter);
    bookmark(document, "also five", 5);
    bookmark(document, "nine", 9);
    const auto panel = open<BookmarksViewModel>(document, DocNavigationVM::Bookmarks);
    ASSERT_TRUE(shows(*panel, "two-2+ also five-5 nine-9"));
    panel->setIsPageSyncingActive(true);
    for (const auto& [page, name] : {std::pair{6, "five"}, {4, "two"}, {10, "nine"}, {1, ""}}) {
        document.changePage(page);
        EXPECT_EQ(panel->selectedBookmark() ? panel->selectedBookmark()->name() : QString(), name) << page;
        EXPECT_EQ(document.currentPage(), page);
    }
    EXPECT_TRUE(shows(*panel, "two-2(five-5) also five-5 nine-9")) << "the selected bookmark must be visible";
    panel->commandSelect.execute(find(*panel, "also five"));
    document.changePage(5);
    EXPECT_EQ(panel->selectedBookmark()->name(), "also five");
}

TEST_F(NavigationTest, bookmarksAppearAfterUnlocking)
{
    DocVM& plain = show(3);
    bookmark(plain, "a", 2);
    await(plain.contextDoc()->saveScratch());
    QFile content(plain.contextDoc()->scratch()->scratchFile()->path());
    ASSERT_TRUE(content.open(QIODevice::ReadOnly));
    write("cache/locked.pdf", qpdf::encrypted(content.readAll(), "secret", "owner"));
    const auto file = makeShared<FileWrapper>(path("cache/locked.pdf"), StorageType::External);
    DocVM& document = show(await(context().documents().createAndSelectContextDoc("Locked", 1, file)).result);
    const auto panel = open<BookmarksViewModel>(document, DocNavigationVM::Bookmarks);
    EXPECT_TRUE(shows(*panel, ""));
    document.setPassword("secret");
    document.commandUnlock.execute();
    EXPECT_TRUE(shows(*panel, "a-2"));
}

TEST_F(NavigationTest, searchSelectsTheNextResultAndFollowsMovedPages)
{
    write("cache/garden.pdf",
        textPdf({"", "Along the pear tree", "", "A plum & a pear < two plums", "Under the pear tree", ""}));
    const auto file = makeShared<FileWrapper>(path("cache/garden.pdf"), StorageType::External);
    DocVM& document = show(await(context().documents().createAndSelectContextDoc("Garden", 1, file)).result);
    const auto panel = open<DocumentSearchViewModel>(document, DocNavigationVM::Search);
    EXPECT_FALSE(panel->commandSearch.isEnabled());
    const auto search = [&](const char* query) {
        panel->setQuery(query);
        panel->commandSearch.execute();
    };
    const auto pages = [&] {
        std::vector<int> numbers;
        for (const auto& hit : panel->results)
            numbers.push_back(int(hit.page->pageNumber()));
        return numbers;
    };
    const auto isDone = [&] { return panel->loadingState() == LoadingState::LoadSuccessful; };
    const std::function<void()> changesOfMind[] = {
        [&] { panel->commandSelectItem.execute(-1); }, // closing the panel does the same
        [&] { panel->setQuery("trees"); },
    };
    for (const auto& changeMind : changesOfMind) {
        panel->setQuery({});
        panel->setQuery("tree");
        panel->commandFindNext.execute();
        changeMind();
        ASSERT_TRUE(waitUntil(isDone));
        EXPECT_EQ(panel->selectedIndex(), -1)
            << "the search must not scroll after the user has changed the selection or the text";
    }
    search("plum"); // the next search starts before this one has found anything
    search("pear");
    document.changePage(3);
    panel->commandFindNext.execute(); // selects a result as soon as the running search has found one
    ASSERT_TRUE(waitUntil(isDone));
    EXPECT_EQ(document.currentPage(), 4);
    document.changePage(1);
    panel->setQuery("pea");
    panel->setQuery("pear");
    panel->commandFindNext.execute();
    EXPECT_EQ(document.currentPage(), 2) << "typing the same word again starts at the current page";
    panel->commandSelectItem.execute(-1);
    document.changePage(1);
    EXPECT_EQ(pages(), (std::vector{2, 4, 5}));
    const auto* row =
        panel->results.data(panel->results.index(1), ObservableCollectionBase::ItemRole).value<QObject*>();
    EXPECT_EQ(row->property("styledText"), "A plum &amp; a <b>pear</b> &lt; two plums");

    await(document.getDataEditor()->createPages(PagesAddArgs(1, 1, PaperSize(PageType::USLetter), 0xFFFFFFFF)));
    EXPECT_EQ(row->property("pageNumber"), 5);
    panel->commandFindNext.execute();
    EXPECT_EQ(document.currentPage(), 3);
    EXPECT_FALSE(panel->commandPrevious.isEnabled());
    panel->commandFindNext.execute();
    panel->commandSelectItem.execute(-1);
    panel->commandFindPrevious.execute(); // the search starts at page 5
    EXPECT_EQ(panel->selectedIndex(), 0);
    panel->commandFindNext.execute();
    await(document.getDataEditor()->deletePages(std::vector{document.getPage(3)}));
    EXPECT_EQ(pages(), (std::vector{4, 5}));
    EXPECT_EQ(panel->selectedIndex(), 0) << "the same result must stay selected";
    panel->setQuery("");
    EXPECT_TRUE(panel->results.isEmpty());
    EXPECT_EQ(panel->selectedIndex(), -1);
}

TEST_F(NavigationTest, searchesAgainAfterAnotherDocumentWasShown)
{
    write("cache/garden.pdf", textPdf({"A pear tree and two pears"}));
    const auto file = makeShared<FileWrapper>(path("cache/garden.pdf"), StorageType::External);
    const auto garden = await(context().documents().createAndSelectContextDoc("Garden", 1, file)).result;
    const auto search = open<DocumentSearchViewModel>(show(garden), DocNavigationVM::Search);
    search->setQuery("pear");
    search->setIsWholeWord(true);
    show(1);
    const auto panel = open<DocumentSearchViewModel>(show(garden), DocNavigationVM::Search);
    EXPECT_TRUE(waitUntil([&] { return panel->loadingState() == LoadingState::LoadSuccessful; }));
    EXPECT_EQ(panel->results.count(), 1);
}

TEST_F(NavigationTest, parsesThePageFilter)
{
    using Pages = std::set<quint32>;
    const std::pair<const char*, Pages> cases[] = {
        {"1-3, 7", {1, 2, 3, 7}},
        {"1–3; 7", {1, 2, 3, 7}},
        {"5-2", {2, 3, 4, 5}},
        {"4-", {4}},
        {"0-2", {2}},
        {"8-4000000000", {8, 9}},
        {"15", {15}}, // not empty, because an empty filter would match all pages
        {"x", {}},
        {"", {}},
    };
    for (const auto& [text, pages] : cases)
        EXPECT_EQ(MarkupHistoryViewModel::extractPagesFromFilter(text, 9), pages) << text;
}

TEST_F(NavigationTest, markupListIsSortedAndFiltered)
{
    DocVM& document = show(5);
    const auto mark = [&](int page, std::shared_ptr<DataMarkupBase> record) {
        record->setPage(document.getPage(page));
        record->setBounds({10, 10, 90, 90});
        await(document.getDataEditor()->addAnnotation(record));
    };
    const auto panel = open<MarkupHistoryViewModel>(document, DocNavigationVM::MarkupHistory);
    const auto shows = [&](const std::vector<int>& expected) {
        const auto pages = [&] {
            std::vector<int> numbers;
            for (const auto& item : panel->results)
                numbers.push_back(item->pageNumber());
            return numbers;
        };
        const bool isShown = waitUntil([&] { return pages() == expected; });
        EXPECT_TRUE(isShown) << testing::PrintToString(pages());
    };
    const auto cloud = std::make_shared<DataRectangle>();
    cloud->setIsCloudy(true);
    mark(4, cloud);
    mark(2, std::make_shared<DataRectangle>()); // added while the list is being filled
    mark(3, std::make_shared<DataEllipse>());
    panel->sortOptions.setIndex(5);
    shows({4, 3, 2});
    EXPECT_EQ(panel->results.at(0)->type(), ToolType::ShapeRectangleCloud);
    EXPECT_EQ(panel->results.at(1)->type(), ToolType::ShapeEllipse);
    panel->sortOptions.setIndex(4);
    shows({2, 3, 4});

    ASSERT_TRUE(waitUntil([&] { return panel->commandFilterOpen.isEnabled(); }));
    panel->commandFilterOpen.execute();
    auto form = dialog<MarkupFilterFormViewModel>();
    form->setSelectedPagesFilter("4-3");
    shows({3, 4});
    EXPECT_EQ(panel->pageFilterLabel(), "Pages 4-3");
    form->setIsDateFilterEnabled(true);
    form->setSelectedEndDateFilter(QDateTime(QDate(2001, 1, 1), QTime()));
    shows({});
    form->setSelectedStartDateFilter(QDateTime::currentDateTime()); // the end date changes with it
    shows({3, 4});
    form->commandFilterClosed.execute();
    ASSERT_TRUE(waitUntil([&] { return main.modal().current().value() == nullptr; }));
    panel->commandFilterOpen.execute();
    form = dialog<MarkupFilterFormViewModel>();
    EXPECT_EQ(form->selectedPagesFilter(), "4-3");
    form->commandFilterClosed.execute();

    panel->commandSelectItem.execute(panel->results.at(1));
    EXPECT_EQ(document.currentPage(), 4);
}
