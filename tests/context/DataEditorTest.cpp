#include <support/ContextFixture.h>

namespace {

using DataEditorTest = ContextTest;

TEST_F(DataEditorTest, changeCountIsDistanceToSavedFile)
{
    const auto doc = openNew(1);
    const auto countAfter = [&](Task<> step) {
        await(step);
        EXPECT_EQ(doc->hasUnsavedChanges.value(), doc->changeCount.value() > 0);
        return doc->changeCount.value();
    };
    EXPECT_EQ(countAfter(doc->undo()), 0u);
    EXPECT_EQ(countAfter(turn(*doc)), 1u);
    EXPECT_EQ(countAfter(turn(*doc)), 2u);
    EXPECT_EQ(countAfter(doc->undo()), 1u);
    EXPECT_EQ(countAfter(doc->saveToSourceAndRefresh()), 0u);
    EXPECT_EQ(countAfter(doc->redo()), 1u);
    EXPECT_EQ(countAfter(doc->undo()), 0u);
    EXPECT_EQ(countAfter(doc->undo()), 1u);
    EXPECT_EQ(countAfter(doc->redo()), 0u);
}

TEST_F(DataEditorTest, historyIsBounded)
{
    const auto doc = openNew(1, {}, 3);
    for (int edit = 0; edit < 5; ++edit)
        await(turn(*doc));
    for (int step = 0; step < 5; ++step)
        await(doc->undo());
    EXPECT_EQ(doc->changeCount.value(), 2u);
    EXPECT_EQ(turns(*doc), 2);
}

// Each row changes a document whose pages have the widths 101, 102, …. Undo must restore exactly these pages, and redo
// must repeat the change.
TEST_F(DataEditorTest, undoAndRedoOfPageChanges)
{
    struct Case {
        const char* name;
        std::function<Task<>(ContextDoc&)> change;
        std::vector<int> changed;
    };
    const PaperSize paper(Dimensions(300, 300));
    const auto white = ColorComponents(0xFFFFFFFF);
    createPdf("b.pdf", 9);
    const Case cases[] = {
        {"insert", [&](ContextDoc& doc) { return doc.createPages(PagesAddArgs(2, 3, paper, white)); },
            {101, 300, 300, 300, 102, 103, 104, 105}},
        {"duplicate behind the end", [](ContextDoc& doc) { return doc.duplicatePages(PagesDuplicateArgs({4, 2}, 9)); },
            {101, 102, 103, 104, 105, 102, 104}},
        {"import", [&](ContextDoc& doc) { return doc.importPages(3, {8, 9}, read("b.pdf")); },
            {101, 102, 108, 109, 103, 104, 105}},
        {"reorder", [](ContextDoc& doc) { return doc.reorderPages(PagesReorderArgs({3, 4, 5}, {5, 3, 4})); },
            {101, 102, 105, 103, 104}},
    };
    for (const auto& [name, change, changed] : cases) {
        SCOPED_TRACE(name);
        const auto doc = openNew(5);
        const auto original = widths(*doc);
        await(change(*doc));
        EXPECT_EQ(widths(*doc), changed);
        EXPECT_EQ(doc->pageCount.value(), changed.size());
        for (int round = 0; round < 2; ++round) {
            await(doc->undo());
            EXPECT_EQ(widths(*doc), original);
            await(doc->redo());
            EXPECT_EQ(widths(*doc), changed);
        }
        await(doc->dispose());
    }
}

TEST_F(DataEditorTest, insertingNoPagesIsNoChange)
{
    const auto doc = openNew(2);
    createPdf("b.pdf", 1);
    await(turn(*doc));
    await(doc->importPages(1, {}, read("b.pdf")));
    await(doc->duplicatePages(PagesDuplicateArgs({}, 1)));
    EXPECT_EQ(doc->changeCount.value(), 1u);
    await(doc->undo());
    EXPECT_EQ(turns(*doc), 0);
}

TEST_F(DataEditorTest, deletingPagesClearsHistory)
{
    const auto doc = openNew(3);
    await(turn(*doc, 3));
    await(doc->deletePages(PagesDeleteArgs({1})));
    EXPECT_EQ(doc->changeCount.value(), 2u);
    await(doc->undo());
    EXPECT_EQ(turns(*doc, 2), 1);
    EXPECT_THROW(await(doc->deletePages(PagesDeleteArgs({1, 2}))), ArgumentError);
    EXPECT_EQ(doc->changeCount.value(), 2u);
}

} // namespace
