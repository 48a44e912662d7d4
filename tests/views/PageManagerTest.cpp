#include "WorkspaceFixture.h"

#include <document/IPdfPage.h>
#include <engine/PDFDoc.h>
#include <QStyleHints>
#include <toolkit/FocusKeeper.h>

namespace {

// Shows all pages in the page manager. The pages have the widths 101, 102, …, so that tests can tell them apart.
class PageManagerViewTest : public WorkspaceViewTest {
protected:
    PageManagerViewTest()
    {
        const auto engine = rudu::PDFDoc::create();
        for (int width = 101; width <= 108; ++width)
            engine->appendPage(engine->createPage({0, 0, double(width), 150}));
        document = open("pages.pdf", engine->saveToBuffer());
        workspace->commandShowPageManager.execute();
        desk().frame();
        QTest::qWait(0); // waits until the list has scrolled to the current page
    }
    void expectPages(const std::vector<int>& expected)
    {
        const auto pages = [&] {
            std::vector<int> numbers;
            for (const auto& page : document->getPages())
                numbers.push_back(qRound(page->bounds().width()) - 100);
            return numbers;
        };
        EXPECT_TRUE(waitUntil([&] { return pages() == expected; })) << testing::PrintToString(pages());
    }
    QPoint thumbnail(int number)
    {
        const auto& shown = row("grid", number - 1);
        return shown.mapToScene(shown.boundingRect().center()).toPoint();
    }

    std::shared_ptr<ContextDoc> document;
};

} // namespace

TEST_F(PageManagerViewTest, pagesCanBeSelectedAndDeletedWithTheKeyboard)
{
    key(Qt::Key_Right);
    key(Qt::Key_Space);
    key(Qt::Key_Right);
    key(Qt::Key_Right);
    key(Qt::Key_Space);
    dialogs->answers = {false, true};
    key(Qt::Key_Delete);
    key(Qt::Key_Delete); // the first deletion was declined in the dialog, and the pages are still selected
    expectPages({1, 3, 5, 6, 7, 8});
}

TEST_F(PageManagerViewTest, focusStartsAtTheCurrentPageAndReturnsToTheLastFocusedOne)
{
    key(Qt::Key_Escape);
    workspace->changePage(6);
    workspace->commandShowPageManager.execute();
    const auto page = [&] { return view().window()->activeFocusItem()->property("index"); };
    EXPECT_TRUE(waitUntil([&] { return page() == 5; }));

    key(Qt::Key_Right);
    item("merge").forceActiveFocus(Qt::TabFocusReason);
    key(Qt::Key_Tab);
    key(Qt::Key_Tab);
    EXPECT_EQ(page(), 6);
}

TEST_F(PageManagerViewTest, focusIsVisibleAfterOpeningWithTheKeyboard)
{
    const FocusKeeper keeper(desk().window);
    key(Qt::Key_Escape);
    workspace->commandShowPageManager.execute();
    EXPECT_TRUE(waitUntil([&] {
        const auto* const focused = desk().window.activeFocusItem();
        return focused && focused->inherits("QQuickItemDelegate") && focused->property("visualFocus").toBool();
    }));
}

TEST_F(PageManagerViewTest, longPressDragsAPageOrOpensItsMenu)
{
    const QPoint from = thumbnail(2);
    const QPoint to = thumbnail(4) + QPoint(60, 0);
    desk().fingerDown(1, from);
    QTest::qWait(QGuiApplication::styleHints()->mousePressAndHoldInterval() + 200);
    for (int step = 1; step <= 5; ++step)
        desk().fingerMove(1, from + (to - from) * step / 5);
    desk().fingerUp(1, to);
    expectPages({1, 3, 4, 2, 5, 6, 7, 8});
    key(Qt::Key_Z, Qt::ControlModifier);
    expectPages({1, 2, 3, 4, 5, 6, 7, 8});

    desk().fingerDown(1, from); // a long press without a movement opens the context menu
    QTest::qWait(QGuiApplication::styleHints()->mousePressAndHoldInterval() + 200);
    desk().fingerUp(1, from);
    const auto& entry = item("turnLeft");
    EXPECT_TRUE(waitUntil([&] { return entry.isVisible(); }));
    key(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return !entry.isVisible(); }));
    EXPECT_TRUE(workspace->overlayVM()) << "Escape closed the page manager, not only the menu";
    key(Qt::Key_Escape);
    EXPECT_FALSE(workspace->overlayVM());
}
