#include <support/ContextFixture.h>
#include <support/Qpdf.h>

namespace {

class ContextDocTest : public ContextTest {
protected:
    const QString scratch = "Scratch/key a.pdf/Document.pdf";

    // Simulates a crash. Documents that are open continue, but documents that are opened from now on find only what was
    // written to the disk.
    void crash()
    {
        scratchFolder = QStringLiteral("After crash %1").arg(++_crashes);
        copyFolder(path("Scratch"), path(scratchFolder));
    }

    // Opens the document as if the tab file did not record yet that it has unsaved edits.
    Doc reopen(const QString& name = "a.pdf")
    {
        return open(fileRecord(name), {.isTemporary = false, .isModified = false, .sourceKey = "key " + name});
    }

    // Returns how often the first page is rotated in the file, or -1 if the file is missing. On some disks, a file is
    // briefly missing while it is replaced.
    int turnsOnDisk(const QString& name) const
    {
        try {
            return turns(*read(name));
        } catch (const NotFoundError&) {
            return -1;
        }
    }

    void setDate(const QString& name, const QDateTime& date) const
    {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.setFileTime(date, QFileDevice::FileModificationTime));
    }

private:
    int _crashes = 0;
};

class SlowFile : public FileWrapper {
public:
    using FileWrapper::FileWrapper;

    TaskSource<> arrival;
    bool isBeingWritten = false;

    Task<> copyFrom(QIODevice& source, QDateTime expectedDate) override
    {
        isBeingWritten = true;
        co_await arrival.task();
        co_await FileWrapper::copyFrom(source, expectedDate);
    }
};

TEST_F(ContextDocTest, restoresEditsAfterCrash)
{
    const auto doc = openNew(2);
    const auto source = contentOf("a.pdf");
    await(turn(*doc));
    await(turn(*doc));
    ASSERT_TRUE(waitUntil([&] { return turnsOnDisk(scratch) == 2; }));
    crash();
    const auto restored = reopen();
    EXPECT_EQ(turns(*restored), 2);
    EXPECT_TRUE(restored->hasUnsavedChanges.value());
    EXPECT_FALSE(restored->isTemporary());
    EXPECT_EQ(contentOf("a.pdf"), source);

    await(doc->undo());
    await(doc->undo());
    await(doc->saveScratch());
    crash();
    EXPECT_FALSE(reopen()->hasUnsavedChanges.value());
}

TEST_F(ContextDocTest, editIsNotedAsUnsavedBeforeItIsWritten)
{
    const auto doc = openNew(1);
    const auto pdf = doc->getPage(1)->document();
    // Delays the end of the edit, so that the working copy is written while the edit is still running.
    const auto slowRest = pdf->docModified.subscribe([] { QThread::msleep(200); });
    const auto edit = annotate(*doc, 1);
    ASSERT_TRUE(waitUntil([&] { return contentOf(scratch) != contentOf("a.pdf"); }));
    await(edit);
    crash();
    EXPECT_TRUE(reopen()->hasUnsavedChanges.value());
}

TEST_F(ContextDocTest, editsBecomeSeparateDocumentIfFileHasChanged)
{
    const auto doc = openNew(2);
    const auto date = QFileInfo(path("a.pdf")).lastModified();
    await(turn(*doc));
    await(doc->saveScratch());
    // The date of the new file is older than the last edit, or unchanged, as on a device without a clock.
    for (const auto& newDate : {QDateTime::currentDateTime().addSecs(-60), date}) {
        SCOPED_TRACE(newDate == date);
        crash();
        createPdf("a.pdf", 3);
        setDate("a.pdf", newDate);

        alerts.clear();
        const auto restored = reopen();
        EXPECT_TRUE(restored->isTemporary());
        EXPECT_TRUE(restored->hasUnsavedChanges.value());
        EXPECT_EQ(turns(*restored), 1);
        EXPECT_EQ(restored->sourceName.value(), "a.pdf");
        EXPECT_EQ(alerts, std::vector<QString>{"new a.pdf"});
        EXPECT_TRUE(QFile::exists(path(scratchFolder + "/" + restored->sourceKey() + "/Document.pdf")));
        EXPECT_EQ(reopen()->pageCount.value(), 3u);
    }
}

// Backups and other programs that copy files change only the date.
TEST_F(ContextDocTest, ignoresNewDateOfUnchangedFile)
{
    const auto doc = openNew(2);
    for (int edits = 1; edits <= 2; ++edits) {
        await(turn(*doc));
        await(doc->saveScratch());
        setDate("a.pdf", QDateTime::currentDateTime().addSecs(60 * edits));
        EXPECT_FALSE(await(doc->isSourceChangedElsewhere()));
        crash();
        setDate("a.pdf", QDateTime::currentDateTime().addSecs(-60 * edits));
        const auto restored = reopen();
        EXPECT_FALSE(restored->isTemporary());
        EXPECT_EQ(turns(*restored), edits);
        await(doc->saveToSourceAndRefresh()); // in the next round, the document is compared with the saved file
    }
    EXPECT_TRUE(alerts.empty());
}

// Opening a damaged file replaces the working copy with a repaired one. So the file differs from its working copy,
// although no program has changed the file.
TEST_F(ContextDocTest, ignoresNewDateOfUnchangedDamagedFile)
{
    createPdf("a.pdf", 2);
    const QByteArray whole = contentOf("a.pdf");
    replaceFile(path("a.pdf"), whole.first(whole.lastIndexOf("startxref")));
    reopen();
    ASSERT_TRUE(waitUntil([&] { return QFileInfo(path("Scratch/key a.pdf/Source.txt")).size() > 0; }));
    ASSERT_NE(contentOf(scratch), contentOf("a.pdf"));
    crash();
    const auto doc = reopen();
    await(turn(*doc));
    await(doc->saveScratch());
    setDate("a.pdf", QDateTime::currentDateTime().addSecs(60));
    EXPECT_FALSE(await(doc->isSourceChangedElsewhere()));

    crash(); // copies the folder of the first session again, which lacks the edit
    EXPECT_FALSE(reopen()->isTemporary());
    EXPECT_TRUE(alerts.empty());
}

TEST_F(ContextDocTest, restoresEditsOfUnreadableFile)
{
    const auto doc = openNew(2);
    await(turn(*doc));
    await(doc->saveScratch());
    crash();
    ASSERT_TRUE(QFile::remove(path("a.pdf")) && QDir().mkdir(path("a.pdf"))); // makes reading fail, even for root
    const auto restored = reopen();
    EXPECT_TRUE(restored->isTemporary());
    EXPECT_EQ(turns(*restored), 1);
}

// A file that was emptied, or is just being written by another program, must not remove the user's last copy.
TEST_F(ContextDocTest, keepsWorkingCopyIfFileIsTruncated)
{
    openNew(2);
    const QByteArray whole = contentOf("a.pdf");
    for (const QByteArray& rest : {QByteArray(), QByteArray("no PDF"), whole.first(whole.size() / 2)}) {
        SCOPED_TRACE(rest.size());
        crash();
        replaceFile(path("a.pdf"), rest);
        alerts.clear();
        const auto restored = reopen();
        EXPECT_TRUE(restored->isTemporary() && restored->hasUnsavedChanges.value());
        EXPECT_EQ(restored->pageCount.value(), 2u);
        EXPECT_EQ(alerts, std::vector<QString>{"damaged a.pdf"});
    }
    crash();
    createPdf("a.pdf", 3);
    // Some devices append padding to their files.
    replaceFile(path("a.pdf"), contentOf("a.pdf") + QByteArray(5000, ' '));
    EXPECT_EQ(reopen()->pageCount.value(), 3u);
}

// Opening a document does not wait until the working copy is on the disk.
TEST_F(ContextDocTest, replacesWorkingCopyThatWasNotFlushed)
{
    const auto doc = openNew(2);
    const auto note = QStringLiteral("/key a.pdf/Source.txt");
    ASSERT_TRUE(waitUntil([&] { return QFileInfo(path(scratchFolder + note)).size() > 0; }));
    crash();
    ASSERT_TRUE(QFile::remove(path(scratchFolder + note)));
    ASSERT_TRUE(QFile::resize(path(scratchFolder + "/key a.pdf/Document.pdf"), 100));
    const auto restored = reopen();
    EXPECT_EQ(restored->pageCount.value(), 2u);
    EXPECT_FALSE(restored->hasUnsavedChanges.value());
}

TEST_F(ContextDocTest, replacesTruncatedWorkingCopy)
{
    for (const int size : {0, 100}) {
        for (const bool isEdited : {false, true}) {
            SCOPED_TRACE(testing::Message() << size << (isEdited ? " edited" : ""));
            const auto before = QStringLiteral("Before %1 %2").arg(size).arg(isEdited);
            scratchFolder = before;
            const auto doc = openNew(2);
            await(turn(*doc));
            if (!isEdited)
                await(doc->undo());
            await(doc->saveScratch());
            scratchFolder = "After" + before;
            copyFolder(path(before), path(scratchFolder));
            ASSERT_TRUE(QFile::resize(path(scratchFolder + "/key a.pdf/Document.pdf"), size));

            alerts.clear();
            const auto restored = reopen();
            EXPECT_EQ(restored->pageCount.value(), 2u);
            EXPECT_EQ(turns(*restored), 0);
            EXPECT_FALSE(restored->isTemporary() || restored->hasUnsavedChanges.value());
            EXPECT_EQ(alerts, isEdited ? std::vector<QString>{"lost a.pdf"} : std::vector<QString>());
            EXPECT_EQ(QFile::exists(path(scratchFolder + "/key a.pdf/Damaged.pdf")), isEdited);
        }
    }
}

TEST_F(ContextDocTest, editsMadeDuringASaveStayUnsaved)
{
    const auto doc = openNew(1);
    await(turn(*doc));
    const auto source = fileRecord("a.pdf");
    const auto slow = makeShared<SlowFile>(source->path, StorageType::External);
    source->data = slow;
    doc->setSourceFile(source);
    const auto saving = doc->saveToSourceAndRefresh();
    ASSERT_TRUE(waitUntil([&] { return slow->isBeingWritten; }));
    await(turn(*doc));
    await(doc->saveScratch());
    crash(); // copies the state before the save is recorded
    slow->arrival.complete();
    await(saving);
    EXPECT_EQ(doc->changeCount.value(), 1u);
    EXPECT_EQ(turns(*read("a.pdf")), 1);
    await(doc->undo());
    EXPECT_FALSE(doc->hasUnsavedChanges.value());

    const auto restored = reopen();
    EXPECT_EQ(turns(*restored), 2);
    EXPECT_TRUE(restored->hasUnsavedChanges.value());
    EXPECT_FALSE(restored->isTemporary());
    await(restored->saveScratch());
    setDate("a.pdf", QDateTime::currentDateTime().addSecs(60));
    EXPECT_FALSE(await(restored->isSourceChangedElsewhere()));
    EXPECT_TRUE(alerts.empty());
}

// The disk of the home folder has space for a note, but not for the edits. The disk of the user's file has enough.
TEST_F(ContextDocTest, detectsWorkingCopyWithoutSavedEdits)
{
    const auto doc = openNew(1);
    await(doc->saveScratch());
    ASSERT_TRUE(QFile::rename(path(scratch), path("elsewhere")) && QDir().mkdir(path(scratch)));
    await(turn(*doc));
    EXPECT_ANY_THROW(await(doc->saveScratch()));
    await(doc->saveToSourceAndRefresh());
    crash();
    const auto copy = path(scratchFolder + "/key a.pdf/Document.pdf");
    ASSERT_TRUE(QDir().rmdir(copy) && QFile::copy(path("elsewhere"), copy));
    EXPECT_TRUE(reopen()->isTemporary());
    EXPECT_EQ(turnsOnDisk("a.pdf"), 1);
    ASSERT_TRUE(QDir().rmdir(path(scratch)) && QFile::rename(path("elsewhere"), path(scratch)));
    await(doc->saveScratch());
}

TEST_F(ContextDocTest, failedSaveKeepsEditsUnsaved)
{
    const auto doc = openNew(1);
    const auto source = contentOf("a.pdf");
    await(turn(*doc));
    QFile::setPermissions(path("a.pdf"), QFileDevice::ReadOwner);
    EXPECT_THROW(await(doc->saveToSourceAndRefresh()), AccessDeniedError);
    EXPECT_TRUE(doc->hasUnsavedChanges.value());
    EXPECT_EQ(contentOf("a.pdf"), source);
}

TEST_F(ContextDocTest, undoWorksAfterSaveAs)
{
    const auto doc = openNew(1);
    await(turn(*doc));
    createPdf("b.pdf", 9);
    const auto target = fileRecord("b.pdf");
    const auto saved = await(doc->saveScratchAndCopyTo(target->data));
    await(turn(*doc));
    await(doc->updateSourceFile("key b.pdf", target, saved));
    EXPECT_EQ(doc->sourceName.value(), "b.pdf");
    EXPECT_EQ(doc->changeCount.value(), 1u);
    EXPECT_EQ(turns(*read("b.pdf")), 1);

    await(doc->undo());
    EXPECT_EQ(doc->changeCount.value(), 0u);
    await(doc->undo());
    EXPECT_EQ(turns(*doc), 0);
    EXPECT_FALSE(QFile::exists(path(scratch)));
    EXPECT_TRUE(waitUntil([&] { return turnsOnDisk("Scratch/key b.pdf/Document.pdf") == 0; }));
    EXPECT_TRUE(alerts.empty());
}

TEST_F(ContextDocTest, dropsPagesOnlyAfterFileIsWritten)
{
    const auto doc = openNew(3);
    await(annotate(*doc, 2));
    EXPECT_THROW(await(doc->saveScratchAndCopyTo(fileRecord("missing.pdf")->data, false, true)), NotFoundError);
    EXPECT_EQ(widths(*doc), (std::vector{101, 102, 103}));
    EXPECT_EQ(QDir(path("Scratch/key a.pdf")).entryList({"*.pdf"}), QStringList("Document.pdf"));

    createPdf("b.pdf", 9);
    await(doc->saveScratchAndCopyTo(fileRecord("b.pdf")->data, true, true));
    EXPECT_EQ(widths(*read("b.pdf")), (std::vector{102}));
    EXPECT_EQ(widths(*doc), (std::vector{102}));

    // Without a call of `updateSourceFile`, the document has no file. A save must not remove the pages from the old
    // file.
    EXPECT_THROW(await(doc->saveToSourceAndRefresh()), InvalidOperationError);
    EXPECT_TRUE(doc->isTemporary());
    EXPECT_TRUE(doc->hasUnsavedChanges.value());
}

TEST_F(ContextDocTest, editsInvalidateThumbnails)
{
    QDir().mkpath(path("Scratch/key a.pdf"));
    replaceFile(path("Scratch/key a.pdf/1.jpg"), "when the file was shown last");
    const auto doc = openNew(1);
    const auto before = await(doc->thumbCache()->getThumb(1, 50, 50));
    EXPECT_TRUE(before.startsWith("\x89PNG"));
    bool isAnnounced = false;
    const auto subscription = doc->docStructureChanged.subscribe([&](const auto&) { isAnnounced = true; });
    await(turn(*doc));
    ASSERT_TRUE(waitUntil([&] { return isAnnounced; }));
    EXPECT_NE(await(doc->thumbCache()->getThumb(1, 50, 50)), before);
}

TEST_F(ContextDocTest, detectsChangesOfOtherPrograms)
{
    const auto doc = openNew(1);
    await(turn(*doc));
    await(doc->saveToSourceAndRefresh());
    EXPECT_FALSE(await(doc->isSourceChangedElsewhere()));
    createPdf("a.pdf", 3);
    EXPECT_TRUE(await(doc->isSourceChangedElsewhere()));
    const auto theirs = contentOf("a.pdf");
    EXPECT_THROW(await(doc->saveToSourceAndRefresh()), StorageError);
    EXPECT_EQ(contentOf("a.pdf"), theirs);
    await(doc->saveToSourceAndRefresh(true));
    EXPECT_NE(contentOf("a.pdf"), theirs);
}

TEST_F(ContextDocTest, detectsChangesDuringSave)
{
    const auto doc = openNew(1);
    await(turn(*doc));
    const auto slow = makeShared<SlowFile>(path("a.pdf"), StorageType::External);
    doc->sourceFile()->data = slow;
    const auto saving = doc->saveToSourceAndRefresh();
    ASSERT_TRUE(waitUntil([&] { return slow->isBeingWritten; }));
    createPdf("a.pdf", 3);
    setDate("a.pdf", QDateTime::currentDateTime().addSecs(60));
    const auto theirs = contentOf("a.pdf");
    slow->arrival.complete();
    EXPECT_THROW(await(saving), StorageError);
    EXPECT_EQ(contentOf("a.pdf"), theirs);
}

TEST_F(ContextDocTest, reportsFailedAutosaveOnceAndRetries)
{
    const auto doc = openNew(1);
    await(doc->saveScratch());
    const auto folder = path("Scratch/key a.pdf");
    ASSERT_TRUE(QDir().rename(folder, path("elsewhere")));
    writer.sinceStroke = std::chrono::milliseconds(100);
    await(turn(*doc));
    EXPECT_FALSE(waitUntil([&] { return !alerts.empty(); }, 200)); // the message would interrupt the next stroke
    writer.sinceStroke = std::chrono::seconds(1);
    ASSERT_TRUE(waitUntil([&] { return !alerts.empty(); }));
    await(turn(*doc));
    EXPECT_ANY_THROW(await(doc->saveScratch()));
    ASSERT_TRUE(QDir().rename(path("elsewhere"), folder));
    EXPECT_TRUE(waitUntil([&] { return turnsOnDisk(scratch) == 2; }));
    EXPECT_EQ(alerts, std::vector<QString>{"a.pdf"});
}

TEST_F(ContextDocTest, protectedDocumentWaitsForItsPassword)
{
    createPdf("a.pdf", 2);
    replaceFile(path("a.pdf"), qpdf::encrypted(contentOf("a.pdf"), "secret", "owner"));
    const auto doc = reopen();
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::PasswordRequired);
    EXPECT_FALSE(await(doc->unlock("wrong")));
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::PasswordRequired);
    EXPECT_TRUE(await(doc->unlock("secret")));
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::Ready);
    EXPECT_EQ(doc->pageCount.value(), 2u);

    createPdf("b.pdf", 1);
    await(annotate(*doc, 2));
    await(doc->saveScratchAndCopyTo(fileRecord("b.pdf")->data, false, true));
    qpdf::expectValid(contentOf("b.pdf"), "secret");
    EXPECT_FALSE(await(doc->thumbCache()->getThumb(1, 50, 50)).isEmpty());
    EXPECT_FALSE(QFile::exists(path("Scratch/key a.pdf/1.jpg"))) << "readable without the password";
}

TEST_F(ContextDocTest, closingWaitsForRunningEditAndRejectsLaterOnes)
{
    const auto doc = openNew(1);
    replaceFile(path("Scratch/key a.pdf/1.jpg"), "picture");
    auto edits = await(doc->lockEdits());
    const auto late = turn(*doc);
    const auto closing = doc->dispose();
    edits.release();
    await(closing);
    EXPECT_THROW(await(late), ObjectDisposedError);
    EXPECT_THROW(await(doc->saveScratchAndCopyTo(fileRecord("a.pdf")->data)), ObjectDisposedError);
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::Closed);
    EXPECT_TRUE(QDir(path("Scratch/key a.pdf")).isEmpty());
}

// A new document is not in any file of the user yet. So it counts as changed, and closing it asks whether to save it.
TEST_F(ContextDocTest, temporaryDocumentStartsAsChanged)
{
    createPdf("a.pdf", 1);
    const auto doc = open(fileRecord("a.pdf"), {.sourceKey = "key"});
    EXPECT_EQ(doc->sourcePath.value(), QString());
    EXPECT_EQ(doc->changeCount.value(), 2u);
    await(doc->undo());
    await(doc->undo());
    EXPECT_EQ(doc->changeCount.value(), 1u);
    EXPECT_TRUE(doc->hasUnsavedChanges.value());
}

TEST_F(ContextDocTest, emitsEventsOnUiThread)
{
    const auto doc = openNew(3);
    std::vector<std::string> heard;
    const auto hear = [&](const char* name) {
        return [&heard, name](auto&&...) { heard.push_back(isOnUiThread() ? name : "elsewhere"); };
    };
    const auto layout = doc->docLayoutModified.subscribe(hear("layout"));
    const auto structure = doc->docStructureChanged.subscribe(hear("structure"));
    await(doc->deletePages(PagesDeleteArgs({2})));
    EXPECT_TRUE(waitUntil([&] { return heard.size() == 2; }));
    EXPECT_EQ(heard, (std::vector<std::string>{"layout", "structure"}));
}

} // namespace
