#include "ViewFixture.h"

#include <platform/FileWrapper.h>
#include <presentation/dialogs/DocBuilderFilterFormViewModel.h>
#include <presentation/dialogs/DocBuilderProgressFormViewModel.h>
#include <presentation/workspace/WorkspaceViewModel.h>
#include <QTest>
#include <support/TextPdf.h>
#include <toolkit/FocusKeeper.h>
#include <views/pages/ThumbViewCode.h>

namespace {

class DocBuilderViewTest : public ViewTest {
protected:
    ~DocBuilderViewTest() override
    {
        hide();
        await(builder->disposeAsync());
        await(workspace->disposeAsync());
    }

    std::shared_ptr<IFile> file(const QString& name, int pageCount)
    {
        std::vector<QByteArray> lines;
        for (int number = 1; number <= pageCount; ++number)
            lines.push_back(name.toUtf8() + ' ' + QByteArray::number(number));
        write("cache/" + name, textPdf(lines));
        return makeShared<FileWrapper>(path("cache/" + name), StorageType::External);
    }
    // Presses an item of the list with this object name: "arrangements" lists the files, "thumbs" their pages.
    void pressRow(const char* list, int index)
    {
        QQuickItem* row = nullptr;
        QMetaObject::invokeMethod(item(list).findChild<QQuickItem*>("grid"), "itemAtIndex",
            Q_RETURN_ARG(QQuickItem*, row), Q_ARG(int, index));
        ASSERT_TRUE(row);
        press(*row);
    }

    const std::shared_ptr<WorkspaceViewModel> workspace = makeShared<WorkspaceViewModel>(
        PresentationServices{nullptr, makeShared<FileService>(), nullptr, nullptr}, start());
    const std::shared_ptr<DocBuilderVM> builder = makeShared<DocBuilderVM>(workspace->presentation());
};

} // namespace

TEST_F(DocBuilderViewTest, clickOnABlockScrollsToItsPagesAndMarksIt)
{
    await(builder->addFiles({file("Garden plan.pdf", 6), file("Water.pdf", 12), file("Notes.pdf", 60)}));
    resize(1400, 900);
    show(*builder);
    const auto isMarked = [&](int block) { return builder->arrangements.at(block)->hasVisiblePage(); };
    EXPECT_TRUE(waitUntil([&] { return isMarked(0) && builder->pages.at(6)->isHero(); }));
    QTest::qWait(500); // waits for the thumbnails
    auto& selected = item("thumbs").property("code").value<ThumbViewCode*>()->selectedPages;
    selected.addRange({builder->pages.at(2), builder->pages.at(3)});
    EXPECT_TRUE(builder->arrangements.at(0)->hasSelectedPage());
    takePictures();
    selected.clear();

    pressRow("arrangements", 2);
    EXPECT_TRUE(waitUntil([&] { return !isMarked(0) && isMarked(2); }));
}

TEST_F(DocBuilderViewTest, removingABlockClosesItsFile)
{
    await(builder->addFiles({file("Garden plan.pdf", 6), file("Water.pdf", 2)}));
    show(*builder);
    QTest::qWait(500); // waits for the thumbnails
    const std::weak_ptr source = builder->arrangements.at(0)->source;
    builder->commandDeleteArrangement.execute(builder->arrangements.at(0));
    EXPECT_TRUE(waitUntil([&] { return source.expired(); }));
}

TEST_F(DocBuilderViewTest, emptyDocumentBuilderOffersToAddDocuments)
{
    resize(1100, 700);
    show(*builder);
    EXPECT_TRUE(item("addFirst").isVisible());
    EXPECT_FALSE(item("build").isEnabled());
    EXPECT_FALSE(item("thumbs").isVisible());
}

TEST_F(DocBuilderViewTest, pagesGetTheFocusWhenADocumentIsAdded)
{
    resize(1100, 700);
    show(*workspace);
    FocusKeeper keeper(*view().window()); // as in the main window of the program
    view().window()->requestActivate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(view().window()));
    workspace->commandBuildDocument.execute();
    const auto shown = std::dynamic_pointer_cast<DocBuilderVM>(workspace->overlayVM());
    ASSERT_TRUE(shown);
    await(shown->addFiles({file("Garden plan.pdf", 3)}));
    desk().frame();
    for (const auto key : {Qt::Key_Right, Qt::Key_Space, Qt::Key_Delete})
        QTest::keyClick(view().window(), key);
    ASSERT_EQ(shown->pages.count(), 2);
    EXPECT_EQ(shown->pages.at(1)->pageNumber(), 3);

    item("title").forceActiveFocus();
    pressRow("thumbs", 0);
    QTest::keyClick(view().window(), Qt::Key_Delete);
    ASSERT_EQ(shown->pages.count(), 1) << "Delete went to the title field instead of the pages";
    EXPECT_EQ(shown->pages.at(0)->pageNumber(), 3);
}

TEST_F(DocBuilderViewTest, pageFilterIgnoresLetters)
{
    const auto form = makeShared<DocBuilderFilterFormViewModel>("Garden plan.pdf", 12, "1-6");
    resize(480, 400);
    show(*form);
    takePictures();
    auto& filter = item("filter");
    filter.forceActiveFocus();
    QMetaObject::invokeMethod(&filter, "selectAll");
    for (const char letter : QByteArray("5,a1-3"))
        QTest::keyClick(view().window(), letter);
    EXPECT_EQ(form->filterString(), "5,1-3");
    press("done");
    EXPECT_TRUE(form->task().isDone());
    hide();

    const auto progress = makeShared<DocBuilderProgressFormViewModel>(context(), "Everything about the garden",
        file("new.pdf", 1), BuildDocumentsData{{{nullptr, {{1}, {2}, {3}, {4}, {5}, {6}, {7}}}}});
    progress->commandBuild.setIsEnabled(false);
    progress->setPercentComplete(50);
    show(*progress);
    EXPECT_EQ(progress->currentPage(), 3);
    takePictures();
}
