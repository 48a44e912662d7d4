#include "DocumentsFixture.h"

#include <framework/Delay.h>
#include <QImage>
#include <support/FullDisk.h>
#include <support/Qpdf.h>
#include <support/Samples.h>

using namespace std::chrono_literals;

namespace {

class FullDiskFile : public FileWrapper {
public:
    using FileWrapper::FileWrapper;
    Task<> copyFrom(QIODevice&, QDateTime) override { throw StorageError("No space left on device"); }
    Task<> copyFrom(std::shared_ptr<IFile>) override { throw StorageError("No space left on device"); }
};

class SavingTest : public DocumentsTest {
protected:
    void pick(const QString& name) { program().fileService->picks.push_back(fileRecord(name)->data); }
    Response saveAs(const Doc& doc, SaveAsOptions options = {})
    {
        return await(documents().saveDocumentAs(doc, options)).status;
    }
    // Opens a document with an object that this engine cannot parse.
    Doc openWithUnreadableObject()
    {
        createPdf("a.pdf", 2, [](rudu::PDFDoc& engine) {
            rudu::Obj page = engine.page(1).obj();
            page.put("Extra", engine.createObject(rudu::NewDict())).put("Key", rudu::Name{"AName"});
        });
        replaceFile(path("a.pdf"), contentOf("a.pdf").replace("/AName", "/A ame"));
        return openTab(fileRecord("a.pdf"));
    }
};

// The file claims that everything after its first line was added by this program.
TEST_F(SavingTest, keepsFileThatClaimsToBeWorkingCopy)
{
    replaceFile(path("a.pdf"), sample("false-working-copy.pdf"));
    EXPECT_EQ(save(openTab(fileRecord("a.pdf"))), Response::Successful);
    restart();
    const auto doc = documents().tabbedDocs().at(0);
    await(turn(*doc));
    EXPECT_EQ(save(doc), Response::Successful);
    qpdf::expectValid(contentOf("a.pdf"));

    replaceFile(path("b.pdf"), sample("false-protected-copy.pdf"));
    const auto locked = openTab(fileRecord("b.pdf"));
    await(documents().unlockDocument(locked, "secret"));
    await(turn(*locked));
    EXPECT_EQ(save(locked), Response::Successful);
    qpdf::expectValid(contentOf("b.pdf"), "secret");
}

TEST_F(SavingTest, reportsFailedSaveAndKeepsEditsUnsaved)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    const auto source = contentOf("a.pdf");
    const auto expectRefused = [&](const QString& question) {
        EXPECT_EQ(save(doc), Response::Failed);
        EXPECT_EQ(user().shown.back(), question.arg(path("a.pdf")));
        EXPECT_EQ(doc->savingState.value(), LoadingState::LoadFailed);
        EXPECT_TRUE(doc->hasUnsavedChanges.value());
    };

    QFile::setPermissions(path("a.pdf"), QFileDevice::ReadOwner);
    user().answers = {false};
    expectRefused("Access Denied|The path is either read-only or locked by another application.\n\n'%1'\n\nWould you "
                  "like to save to another location?|Save As...|Cancel");
    EXPECT_EQ(contentOf("a.pdf"), source);
    EXPECT_EQ(saveAs(doc), Response::Canceled);
    EXPECT_EQ(program().fileService->suggestions.back(), "beside " + path("a.pdf"));

    QFile::setPermissions(path("a.pdf"), QFileDevice::ReadOwner | QFileDevice::WriteOwner);
    const auto file = doc->sourceFile()->data;
    doc->sourceFile()->data = makeShared<FullDiskFile>(path("a.pdf"), StorageType::External);
    user().answers = {false};
    expectRefused("Unable to save|“%1”\n\nNo space left on device\n\nWould you like to save to another location?|Save "
                  "As...|Cancel");
    doc->sourceFile()->data = file;

    QFile::remove(path("a.pdf"));
    user().answers = {false};
    expectRefused("Existing file not found|'%1'\n\nWould you like to save to another location?|Save As...|Cancel");
    EXPECT_FALSE(QFile::exists(path("a.pdf")));

    createPdf("b.pdf", 5);
    pick("b.pdf");
    user().answers = {true};
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(turns(*read("b.pdf")), 1);
    EXPECT_EQ(tabs(), std::vector<std::string>{"b.pdf selected"});
}

TEST_F(SavingTest, reportsFailedSaveWhenUserIsIdle)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    const auto expectPatience = [&](const Task<ContextResponse>& saving) {
        user().shown.clear();
        await(delay(100ms)); // the user continues to write soon after saving
        program().userActivity_.sinceStroke = 0ms;
        EXPECT_FALSE(waitUntil([&] { return !user().shown.empty(); }, 700));
        program().userActivity_.sinceStroke = 1s;
        EXPECT_FALSE(await(saving).isSuccessful());
        EXPECT_EQ(user().shown.size(), 1);
    };
    QFile::remove(path("a.pdf"));
    user().answers = {false};
    expectPatience(documents().saveDocument(doc));
    program().fileService->picks.push_back(makeShared<FullDiskFile>(path("c.pdf"), StorageType::External));
    expectPatience(documents().saveDocumentAs(doc, {}));
}

TEST_F(SavingTest, saveAsOfClosedDocumentLeavesNoEmptyFile)
{
    const auto doc = openTab("a.pdf");
    EXPECT_EQ(close(doc), Response::Successful);
    replaceFile(path("b.pdf"), QByteArray()); // created by the save dialog
    pick("b.pdf");
    EXPECT_EQ(saveAs(doc), Response::Failed);
    EXPECT_EQ(user().shown.back(), QString("Unable to save|“%1”\n\nThe document has been closed.").arg(path("b.pdf")));
    EXPECT_FALSE(QFile::exists(path("b.pdf")));
}

TEST_F(SavingTest, saveAsFailsWhileDocumentIsBeingClosed)
{
    const auto doc = openTab("a.pdf");
    doc->setSavingState(LoadingState::Loading);
    const auto closing = documents().removeContextDoc(doc, /*forceClose=*/true);
    pick("b.pdf");
    const auto saving = documents().saveDocumentAs(doc, {});
    doc->setSavingState(LoadingState::LoadSuccessful);
    await(closing);
    EXPECT_FALSE(await(saving).isSuccessful());
    EXPECT_EQ(user().shown.back(), QString("Unable to save|“%1”\n\nThe document has been closed.").arg(path("b.pdf")));
}

TEST_F(SavingTest, savesWithoutSnapshotFile)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    await(doc->saveScratch());
    ASSERT_TRUE(QDir().mkpath(doc->scratch()->directory()->path() + "/Saved.pdf/in the way"));
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(turns(*read("a.pdf")), 1);
    EXPECT_FALSE(doc->hasUnsavedChanges.value());
}

TEST_F(SavingTest, failedSaveLeavesNoSnapshot)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    await(doc->saveScratch());
    {
        const FullDisk disk(100);
        user().answers = {false};
        EXPECT_EQ(save(doc), Response::Failed);
    }
    const auto expectRoom = [&] {
        await(turn(*doc));
        await(doc->saveScratch());
        const QStringList left = QDir(doc->scratch()->directory()->path()).entryList({"Saved*"});
        EXPECT_TRUE(left.isEmpty()) << left.join(u' ').toStdString();
    };
    expectRoom();

    // The disk has space for the snapshot, but not for the user's file.
    doc->sourceFile()->data = makeShared<FullDiskFile>(path("a.pdf"), StorageType::External);
    user().answers = {false};
    EXPECT_EQ(save(doc), Response::Failed);
    expectRoom();
}

// The disk of the home folder is full or broken, but that of the user's file is not.
TEST_F(SavingTest, savesEditsThatWorkingCopyLacks)
{
    const auto doc = openTab("a.pdf");
    await(doc->saveScratch());
    const auto copy = doc->scratch()->scratchFile()->path();
    ASSERT_TRUE(QFile::remove(copy) && QDir().mkdir(copy));
    await(turn(*doc));
    EXPECT_THROW(await(doc->saveScratch()), StorageError);
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(turns(*read("a.pdf")), 1);
    ASSERT_TRUE(QDir().rmdir(copy));
}

TEST_F(SavingTest, asksBeforeOverwritingChangesOfOtherPrograms)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    createPdf("a.pdf", 7);
    QFile file(path("a.pdf"));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite)
        && file.setFileTime(QDateTime::currentDateTime().addSecs(60), QFileDevice::FileModificationTime));
    file.close();

    user().answers = {std::nullopt, false, true};
    EXPECT_EQ(save(doc), Response::Canceled);
    EXPECT_EQ(save(doc), Response::Canceled); // the user picks no other file
    EXPECT_EQ(saveAs(doc), Response::Canceled);
    EXPECT_EQ(program().fileService->suggestions, std::vector<QString>(2, "beside " + path("a.pdf")));
    EXPECT_EQ(read("a.pdf")->pageCount(), 7u);
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(read("a.pdf")->pageCount(), 1u);
    await(turn(*doc));
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(user().shown.size(), 3u);
}

TEST_F(SavingTest, saveAsSwitchesToChosenFile)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    program().settings_.isForceSaveAs.set(true);
    EXPECT_EQ(save(doc), Response::Canceled);
    EXPECT_EQ(program().fileService->suggestions, std::vector<QString>{path("a.pdf")});

    // A file that is open in another tab is refused, however often the user picks it.
    openTab("b.pdf", 4);
    createPdf("c.pdf", 4);
    for (const char* name : {"b.pdf", "b.pdf", "c.pdf", "b.pdf"})
        pick(name);
    user().answers = {true, true, false};
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(save(doc), Response::Canceled);
    EXPECT_EQ(user().shown.front(),
        "Attempting to overwrite an existing open file|You currently have another file with the name \"b.pdf\" open in "
        "Quillmark PDF. If you want to overwrite it, please close that file first.|Rename this file|Cancel");
    EXPECT_EQ(read("b.pdf")->pageCount(), 4u);
    EXPECT_EQ(turns(*read("c.pdf")), 1);
    EXPECT_EQ(turns(*read("a.pdf")), 0);

    program().settings_.isForceSaveAs.set(false);
    await(turn(*doc));
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(turns(*read("c.pdf")), 2);
    await(documents().suspend());
    restart();
    EXPECT_EQ(tabs(), (std::vector<std::string>{"c.pdf", "b.pdf selected"}));
}

TEST_F(SavingTest, overwrittenFileKeepsItsKey)
{
    const auto old = openTab("a.pdf");
    const QString key = old->sourceKey();
    await(documents().removeContextDoc(old, true));
    const auto doc = openTab("b.pdf", 4);
    pick("a.pdf");
    EXPECT_EQ(saveAs(doc), Response::Successful);
    EXPECT_EQ(doc->sourceKey(), key); // recent files and launchers refer to the file by this key
    await(turn(*doc));
    await(documents().suspend());
    restart();
    EXPECT_EQ(tabs(), std::vector<std::string>{"a.pdf changed selected"});
    EXPECT_EQ(turns(*documents().tabbedDocs().at(0)), 1);
}

TEST_F(SavingTest, proposesNewNameIfFileHasChanged)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    await(documents().suspend());
    createPdf("a.pdf", 3);
    restart();
    EXPECT_EQ(tabs(), std::vector<std::string>{"a.pdf temporary changed selected"});
    EXPECT_EQ(save(documents().tabbedDocs().at(0)), Response::Canceled);
    EXPECT_EQ(program().fileService->suggestions.back(), "beside " + path("a.pdf"));
}

TEST_F(SavingTest, doesNotOverwriteDamagedFile)
{
    createPdf("a.pdf", 3);
    const QByteArray whole = contentOf("a.pdf");
    const qsizetype lastPage = whole.lastIndexOf("endobj", whole.lastIndexOf("/Type/Page/")) + 6;
    QByteArray withHole = whole;
    std::fill_n(withHole.begin() + lastPage, 10, '\0');
    for (const QByteArray& damaged : {whole.first(lastPage), withHole}) {
        replaceFile(path("a.pdf"), damaged);
        openTab(fileRecord("a.pdf"));
        for (int round = 0; round < 2; ++round) {
            const auto doc = documents().tabbedDocs().at(0);
            EXPECT_EQ(save(doc), Response::Canceled);
            EXPECT_EQ(program().fileService->suggestions,
                std::vector<QString>{"beside " + (round == 0 ? path("a.pdf") : "a.pdf")});
            await(documents().suspend());
            restart(); // by now, the working copy is repaired
        }
        EXPECT_EQ(contentOf("a.pdf"), damaged);

        const auto doc = documents().tabbedDocs().at(0);
        createPdf("b.pdf", 1);
        pick("b.pdf");
        EXPECT_EQ(save(doc), Response::Successful);
        await(turn(*doc));
        EXPECT_EQ(save(doc), Response::Successful);
        EXPECT_EQ(turns(*read("b.pdf")), 1);
        EXPECT_EQ(contentOf("a.pdf"), damaged);
        await(documents().removeContextDoc(doc, true));
        program().fileService->suggestions.clear();
    }
}

// Other programs may be able to read objects that this engine cannot parse. Either they stay in the file, or the file
// is not replaced.
TEST_F(SavingTest, keepsObjectsThatEngineCannotRead)
{
    const auto doc = openWithUnreadableObject();
    await(turn(*doc));
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(turns(*read("a.pdf")), 1);
    const QByteArray saved = contentOf("a.pdf");
    EXPECT_TRUE(saved.contains("/A ame"));

    await(doc->deletePages(PagesDeleteArgs({2})));
    EXPECT_EQ(save(doc), Response::Canceled); // the user picks no other file name
    EXPECT_EQ(contentOf("a.pdf"), saved);
    createPdf("b.pdf", 1);
    pick("b.pdf");
    EXPECT_EQ(save(doc), Response::Successful);
    await(turn(*doc));
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(turns(*read("b.pdf")), 2);
    EXPECT_EQ(contentOf("a.pdf"), saved);
}

TEST_F(SavingTest, savesWithoutNewNameAfterSaveAs)
{
    auto doc = openWithUnreadableObject();
    await(doc->deletePages(PagesDeleteArgs({2})));
    createPdf("b.pdf", 1);
    pick("b.pdf");
    EXPECT_EQ(saveAs(doc), Response::Successful);
    await(turn(*doc));
    EXPECT_EQ(save(doc), Response::Successful);
    await(turn(*doc));
    await(documents().suspend());
    restart();
    doc = documents().tabbedDocs().at(0);
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(turns(*read("b.pdf")), 2);
}

// Objects that were removed to make a file smaller must not come back with the next save.
TEST_F(SavingTest, fileStaysSmallAfterOptimizedSave)
{
    createPdf("a.pdf", 1, [](rudu::PDFDoc& engine) { engine.createStream("nobody needs this"); });
    const auto doc = openTab(fileRecord("a.pdf"));
    await(turn(*doc));
    EXPECT_EQ(save(doc), Response::Successful);
    const qint64 size = contentOf("a.pdf").size();
    pick("a.pdf");
    EXPECT_EQ(saveAs(doc, {.isOptimized = true}), Response::Successful);
    const qint64 smallSize = contentOf("a.pdf").size();
    EXPECT_LT(smallSize, size);
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(contentOf("a.pdf").size(), smallSize);
}

// "Save As" keeps a complete working copy, because writing a large document again takes seconds.
TEST_F(SavingTest, saveAsMovesCompleteWorkingCopy)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    await(doc->saveScratch());
    const auto copy = [&] { return doc->scratch()->scratchFile()->path().toStdString(); };
    const auto before = path("before").toStdString();
    std::filesystem::create_hard_link(copy(), before);
    createPdf("b.pdf", 9);
    pick("b.pdf");
    EXPECT_EQ(saveAs(doc), Response::Successful);
    EXPECT_TRUE(std::filesystem::equivalent(before, copy()));

    await(turn(*doc));
    await(documents().suspend());
    restart();
    EXPECT_EQ(tabs(), std::vector<std::string>{"b.pdf changed selected"});
    EXPECT_EQ(turns(*documents().tabbedDocs().at(0)), 2);
}

TEST_F(SavingTest, bothFilesHaveTheViewSettingsAfterSaveAs)
{
    const auto doc = openWithUnreadableObject();
    await(doc->deletePages(PagesDeleteArgs({2}))); // so that "Save" asks for another name
    const auto settings = [&] { return doc->cacheDirectory()->path() + u'/' + DocumentScratch::viewSettingsName; };
    const auto former = settings();
    replaceFile(former, "{}");
    createPdf("b.pdf", 9);
    pick("b.pdf");
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_NE(settings(), former);
    EXPECT_TRUE(QFile::exists(settings()));
    EXPECT_TRUE(QFile::exists(former));
}

TEST_F(SavingTest, savesWithoutSourceNote)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    await(doc->saveScratch());
    const auto note = doc->scratch()->directory()->path() + "/Source.txt";
    ASSERT_TRUE(QFile::remove(note) && QDir().mkdir(note)); // makes every write fail
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_EQ(tabs(), std::vector<std::string>{"a.pdf selected"});
    EXPECT_EQ(turns(*read("a.pdf")), 1);
    ASSERT_TRUE(QDir().rmdir(note));
}

// Saving the user's file must not fail because a list cannot be updated.
TEST_F(SavingTest, savesAlthoughRecentFilesCannotBeWritten)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    createPdf("b.pdf", 9);
    pick("b.pdf");
    program().recent.isDiskFull = true;
    EXPECT_EQ(saveAs(doc), Response::Successful);
    EXPECT_EQ(tabs(), std::vector<std::string>{"b.pdf selected"});
    EXPECT_EQ(turns(*read("b.pdf")), 1);
}

TEST_F(SavingTest, saveAsCanDropPagesWithoutAnnotations)
{
    const auto doc = openTab(createPdf("a.pdf", 3,
        [](rudu::PDFDoc& pdf) { pdf.page(3).appendAnnot(pdf.createAnnot(rudu::AnnotType::Link, {10, 10, 50, 20})); }));
    const SaveAsOptions annotatedOnly{.isOptimized = true, .isAnnotatedPagesOnly = true};
    createPdf("b.pdf", 9);
    pick("b.pdf");
    user().answers = {false};
    EXPECT_EQ(saveAs(doc, annotatedOnly), Response::Canceled);
    EXPECT_EQ(program().fileService->suggestions.back(), path("a, annotated pages.pdf"));
    EXPECT_EQ(user().shown.back(),
        "No annotations found|Removing non-annotated pages would remove all pages. Would you like to save all pages?|"
        "Continue|Cancel");

    await(annotate(*doc, 2));
    pick("missing.pdf");
    EXPECT_EQ(saveAs(doc, annotatedOnly), Response::Failed);
    EXPECT_TRUE(user().shown.back().startsWith("Unable to save|“" + path("missing.pdf")));
    EXPECT_EQ(widths(*doc), (std::vector{101, 102, 103}));
    EXPECT_EQ(doc->sourceName.value(), "a.pdf");

    pick("b.pdf");
    EXPECT_EQ(saveAs(doc, annotatedOnly), Response::Successful);
    EXPECT_EQ(widths(*read("b.pdf")), std::vector{102});
    EXPECT_EQ(widths(*doc), std::vector{102});
    EXPECT_FALSE(doc->hasUnsavedChanges.value());
}

TEST_F(SavingTest, newDocumentsAreTemporaryUntilTheyAreSaved)
{
    const auto create = [&](auto... arguments) {
        return await(documents().createAndSelectContextDoc(arguments...)).result;
    };
    const auto blank = create("Plans", 2, PaperSize(PageType::A4), ColorComponents(0xFFFF0000));
    EXPECT_EQ(blank->pageCount.value(), 2u);
    create("Notes", 1, PaperSize(PageType::A5), PageOverlayMode::Notebook);

    createPdf("Report.PDF", 3);
    const auto report = create("1/2 Report", 1, fileRecord("Report.PDF")->data);
    EXPECT_EQ(report->pageCount.value(), 3u);

    QImage image(20, 10, QImage::Format_RGB32);
    image.fill(Qt::red);
    image.save(path("photo.png"));
    create("Photo", 4, fileRecord("photo.png")->data);
    replaceFile(path("broken.png"), "no picture");
    EXPECT_EQ(create("Broken", 1, fileRecord("broken.png")->data), nullptr);

    const std::vector<std::string> expected{"Plans temporary changed", "Notes temporary changed",
        "1/2 Report temporary", "Photo temporary changed selected"};
    EXPECT_EQ(tabs(), expected);
    EXPECT_EQ(program().usageEvents,
        (std::vector<QString>{
            "Create.Blank 2.A4.#FF0000", "Create.Blank 1.A5.Notebook", "Create.FromPdf ", "Create.FromImage .png"}));
    EXPECT_EQ(save(blank), Response::Canceled);
    EXPECT_EQ(program().fileService->suggestions, std::vector<QString>{"beside Plans"});
    await(documents().suspend());
    restart();
    EXPECT_EQ(tabs(), expected);
    EXPECT_EQ(close(documents().tabbedDocs().at(2)), Response::Successful);
    EXPECT_EQ(user().shown, std::vector<QString>());
}

TEST_F(SavingTest, sharesCopyWithNameOfDocument)
{
    const auto doc = openTab("a.PDF");
    await(turn(*doc));
    await(documents().share(doc));
    await(documents().share(doc));
    const auto blank =
        await(documents().createAndSelectContextDoc("1/2", 1, PaperSize(PageType::A4), PageOverlayMode::None));
    await(documents().share(blank.result));
    EXPECT_EQ(program().sharing->names, (std::vector<QString>{"a.PDF", "a.PDF", "1_2.pdf"}));
    EXPECT_EQ(program().sharing->paths.size(), 3u) << "a mail that is still being written gets another file";
    EXPECT_EQ(turns(*doc), 1);
    EXPECT_EQ(doc->changeCount.value(), 1u);
    EXPECT_FALSE(QFile::exists(doc->scratch()->directory()->path() + "/Saved.pdf"));

    program().sharing->isRefused = true;
    await(documents().share(doc));
    EXPECT_EQ(user().shown, std::vector<QString>{"Unable to share|“a.PDF”\n\nNobody takes it."});
}

// Save dialogs create an empty file, which must be removed if nothing is saved.
TEST_F(SavingTest, canceledSaveAsLeavesNoEmptyFile)
{
    const auto doc = openTab("a.pdf");
    const auto pickNew = [&] {
        replaceFile(path("b.pdf"), "");
        pick("b.pdf");
    };
    pickNew();
    user().answers = {false};
    EXPECT_EQ(saveAs(doc, {.isAnnotatedPagesOnly = true}), Response::Canceled);
    EXPECT_FALSE(QFile::exists(path("b.pdf")));

    pickNew();
    program().fileService->picks.back() = makeShared<FullDiskFile>(path("b.pdf"), StorageType::External);
    EXPECT_EQ(saveAs(doc), Response::Failed);
    EXPECT_FALSE(QFile::exists(path("b.pdf")));

    openTab("b.pdf");
    pickNew(); // as if the file of this tab was deleted before
    user().answers = {false};
    EXPECT_EQ(saveAs(doc), Response::Canceled);
    EXPECT_FALSE(QFile::exists(path("b.pdf")));
}

TEST_F(SavingTest, printingAnnotatedPagesKeepsOtherPages)
{
    createPdf("a.pdf", 3);
    replaceFile(path("a.pdf"), qpdf::encrypted(contentOf("a.pdf"), "secret", "owner"));
    const auto doc = openTab(fileRecord("a.pdf"));
    await(documents().unlockDocument(doc, "secret"));

    user().answers = {false, true};
    for (int i = 0; i < 2; ++i)
        await(documents().print(doc, true));
    await(annotate(*doc, 1));
    await(annotate(*doc, 3));
    await(documents().print(doc, true));
    await(documents().print(doc, false));
    EXPECT_EQ(program().printer->printedPages, (std::vector<quint32>{3, 2, 3}));
    EXPECT_EQ(doc->pageCount.value(), 3u);
}

// Printing a long document takes minutes, and the user may continue to edit it.
TEST_F(SavingTest, printsPagesThatAreDeletedMeanwhile)
{
    const auto doc = openTab("a.pdf", 3);
    program().printer->meanwhile = [&] { return doc->deletePages(PagesDeleteArgs({3})); };
    await(documents().print(doc, false));
    program().printer->meanwhile = {};
    const FullDisk disk(100); // so that the latest edits cannot be stored
    await(annotate(*doc, 1));
    await(documents().print(doc, false));
    EXPECT_EQ(program().printer->printedPages, (std::vector<quint32>{3, 2}));
}

TEST_F(SavingTest, suspendWaitsForPendingSaves)
{
    const auto other = openTab("other.pdf");
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    std::vector<LoadingState> states;
    other->setSavingState(LoadingState::Loading);
    doc->setSavingState(LoadingState::Loading);
    const auto subscription =
        doc->savingState.changed.subscribe([&](auto*, auto&&, LoadingState state) { states.push_back(state); });
    const std::vector saves{documents().saveDocument(doc), documents().saveDocument(doc)};
    const auto suspension = documents().suspend();
    ASSERT_TRUE(waitForWork());
    EXPECT_FALSE(suspension.isDone() || saves[0].isDone() || saves[1].isDone());

    // Now `suspend` checks the second tab at a moment when no save is running, but two are pending.
    other->setSavingState(LoadingState::LoadSuccessful);
    doc->setSavingState(LoadingState::LoadFailed);
    await(suspension);
    using enum LoadingState;
    EXPECT_EQ(states, (std::vector{LoadFailed, Loading, LoadSuccessful, Loading, LoadSuccessful}));
    EXPECT_TRUE(await(saves[0]).isSuccessful() && await(saves[1]).isSuccessful());
}

TEST_F(SavingTest, closingWaitsForPendingSave)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    doc->setSavingState(LoadingState::Loading);
    const auto saving = documents().saveDocument(doc);
    const auto closing = documents().removeContextDoc(doc, false);
    doc->setSavingState(LoadingState::LoadFailed);
    EXPECT_TRUE(await(saving).isSuccessful());
    EXPECT_TRUE(await(closing).isSuccessful());
    EXPECT_EQ(user().shown, std::vector<QString>());
}

// During a save, the tab must stay in the list, so that opening the file again finds and reuses the tab. Otherwise, two
// documents would use the same working copy.
TEST_F(SavingTest, tabStaysOpenDuringSave)
{
    const auto doc = openTab("a.pdf");
    const auto closing = documents().removeContextDoc(doc, /*forceClose=*/true);
    doc->setSavingState(LoadingState::Loading);
    await(delay(std::chrono::milliseconds(50)));
    EXPECT_TRUE(documents().tabbedDocs().contains(doc));
    doc->setSavingState(LoadingState::LoadSuccessful);
    await(closing);
    EXPECT_FALSE(documents().tabbedDocs().contains(doc));
}

TEST_F(SavingTest, aClosedDocumentIsNotSavedAgain)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    const auto saveTwice = [&]() -> Task<> {
        co_await documents().saveDocument(doc);
        while (!doc->isClosed())
            co_await delay(1ms);
        co_await documents().saveDocument(doc);
    };
    const auto saving = saveTwice();
    EXPECT_EQ(close(doc), Response::Successful);
    EXPECT_THROW(await(saving), CanceledError);
    EXPECT_EQ(user().shown, std::vector<QString>());
}

} // namespace
