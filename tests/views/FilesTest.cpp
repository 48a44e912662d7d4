#include "ViewFixture.h"

#include <context/tools/ITools.h>
#include <document/DataShapes.h>
#include <document/IPdfPage.h>
#include <engine/PDFDoc.h>
#include <framework/ReplaceFile.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <presentation/files/ExplorerViewModel.h>
#include <presentation/files/LandingViewModel.h>
#include <support/PresentationFixture.h>

namespace {

class FilesViewTest : public ViewTest {
protected:
    FilesViewTest() { resize(1200, 760); }
    ~FilesViewTest() override
    {
        hide();
        if (_shown)
            await(_shown->disposeAsync());
    }

    template <class T> std::shared_ptr<T> showScreen()
    {
        const auto screen = makeShared<T>(presentation);
        _shown = screen;
        ViewTest::show(*screen);
        return screen;
    }
    void create(const QString& name) const
    {
        const QString path = _documents.filePath(name);
        QDir().mkpath(QFileInfo(path).path());
        const auto document = rudu::PDFDoc::create();
        document->appendPage(document->createPage({0, 0, 420, 595}));
        replaceFile(path, document->saveToBuffer());
    }
    void open(const QString& name)
    {
        create(name);
        const auto file = makeShared<FileWrapper>(_documents.filePath(name), StorageType::External);
        await(context().files().open(UserFile::create(file)));
    }
    void pinFolder(const QString& name)
    {
        storage->pickedFolder = makeShared<DirectoryWrapper>(_documents.filePath(name), StorageType::External);
        await(context().files().addDirectory());
    }
    AppContext& startWithStorage()
    {
        auto services = this->services();
        services.fileService = storage;
        return start(std::move(services));
    }

    const std::shared_ptr<PickingStorage> storage = std::make_shared<PickingStorage>();
    FakeMain main;
    Presentation presentation{{nullptr, storage, nullptr, nullptr}, startWithStorage(), main};

private:
    const QTemporaryDir _documents;
    std::shared_ptr<ViewModelBase> _shown;
};

} // namespace

TEST_F(FilesViewTest, clickOnTheStartScreenOpensARecentFile)
{
    for (const char* name : {"Plans/Insurance.pdf", "Garden plan.pdf", "Lecture 7.pdf"})
        open(name);
    const auto landing = showScreen<LandingViewModel>();
    EXPECT_EQ(item("recent").property("count"), 3);
    QTest::qWait(500); // waits for the thumbnails
    takePictures();
    press(row("recent", 1));
    EXPECT_EQ(main.opened, "Garden plan.pdf");
}

TEST_F(FilesViewTest, emptyListOfRecentFilesPassesTheFocusOn)
{
    const auto explorer = showScreen<ExplorerViewModel>();
    explorer->setIsHistoryActive(true);
    item("part").forceActiveFocus();
    EXPECT_TRUE(waitUntil([&] { return view().window()->activeFocusItem()->property("text") == "Back"; }));
    open("Lecture 7.pdf");
    item("part").forceActiveFocus();
    EXPECT_TRUE(waitUntil([&] { return item("recent").hasActiveFocus(); }));
}

TEST_F(FilesViewTest, explorerShowsFileDetailsAndCreatesDocuments)
{
    for (const char* name : {"Allotment/Plans/Garden plan.pdf", "Allotment/Plans/Roof.pdf", "Allotment/Rules.pdf"})
        create(name);
    pinFolder("Allotment");
    const auto explorer = showScreen<ExplorerViewModel>();
    explorer->setIsUserFoldersActive(true);
    const auto folders = std::dynamic_pointer_cast<UserFoldersViewModel>(explorer->parts->selectedItem.value());
    ASSERT_TRUE(folders);
    const auto allotment = folders->folders->at(0);
    ASSERT_TRUE(waitUntil([&] { return allotment->parts->count() == 2; }));
    allotment->parts->selectedIndex.set(0);
    const auto plans = std::dynamic_pointer_cast<DirectoryViewModel>(allotment->parts->at(0));
    ASSERT_TRUE(waitUntil([&] { return plans && plans->parts->count() == 2; }));
    plans->parts->selectedIndex.set(0);
    QTest::qWait(500);
    EXPECT_EQ(item("name").property("text"), "Garden plan.pdf");
    takePictures();
    press("open");
    open("Lecture 7.pdf");
    press("history");
    EXPECT_TRUE(explorer->isHistoryActive());
    QTest::qWait(500);
    takePictures(*item("part").property("content").value<QQuickItem*>());
    item("part").forceActiveFocus();
    press("blank");
    ASSERT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("create") != nullptr; }));
    EXPECT_TRUE(waitUntil([&] { return item("title").hasActiveFocus(); })) << "the title field did not get the focus";
    press("history");
    item("blank").forceActiveFocus(Qt::TabFocusReason);
    QTest::keyClick(view().window(), Qt::Key_Return);
    EXPECT_TRUE(waitUntil([&] { return view().findChild<QQuickItem*>("title") && item("title").hasActiveFocus(); }));
    press("create");
    EXPECT_TRUE(waitUntil([&] {
        const auto document = context().documents().selectedContextDoc().value();
        return document && document->title.value() == "New Document";
    }));
}
