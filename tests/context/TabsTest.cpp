#include "DocumentsFixture.h"

#include <support/Qpdf.h>

namespace {

using Lines = std::vector<std::string>;

class UnresponsiveFile : public FileWrapper {
public:
    using FileWrapper::FileWrapper;
    Task<QDateTime> getDateModified() override
    {
        const auto self = shared_from_this();
        if (isSilent)
            co_await answer.task();
        co_return co_await FileWrapper::getDateModified();
    }

    bool isSilent = false;
    const TaskSource<> answer;
};

class TabsTest : public DocumentsTest {
protected:
    void writeTabFile(const QByteArray& content)
    {
        replaceFile(program().localStorage()->path() + "/ActiveDocuments.json", content);
    }
};

TEST_F(TabsTest, restoresTabsWithUnsavedEdits)
{
    const auto first = openTab("a.pdf");
    openTab("b.pdf");
    const auto source = contentOf("a.pdf");
    await(turn(*first));
    await(turn(*first));
    await(documents().selectDocument(first->docId));
    await(documents().suspend()); // after this, no edit may be lost
    restart();
    EXPECT_EQ(tabs(), (Lines{"a.pdf changed selected", "b.pdf"}));
    EXPECT_EQ(turns(*documents().tabbedDocs().at(0)), 2);
    EXPECT_EQ(contentOf("a.pdf"), source);
}

TEST_F(TabsTest, crashRightAfterSaveCreatesNoSecondVersion)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    // Only writes the file, as if the program had crashed before it recorded the save.
    await(doc->saveScratchAndCopyTo(doc->sourceFile()->data));
    restart();
    EXPECT_EQ(tabs(), Lines{"a.pdf selected"});
    EXPECT_EQ(turns(*documents().tabbedDocs().at(0)), 1);
}

TEST_F(TabsTest, suspendWaitsForRunningEdit)
{
    const auto doc = openTab("a.pdf");
    auto busy = await(doc->lockEdits());
    const auto edit = turn(*doc);
    const auto suspension = documents().suspend();
    busy.release();
    await(suspension);
    restart();
    EXPECT_EQ(tabs(), Lines{"a.pdf changed selected"});
    EXPECT_EQ(turns(*documents().tabbedDocs().at(0)), 1);
    await(edit);
}

TEST_F(TabsTest, restoresWorkingCopiesMissingInTabFile)
{
    for (const char* name : {"a.pdf", "b.pdf", "c.pdf"})
        openTab(name);
    await(documents().suspend());
    const auto keys = documents().getTabbedDocScratchDirNames();
    const auto key = [&](int index) { return keys[index].toUtf8(); };

    writeTabFile(R"([{"SourceKey": ")" + key(2) + R"(", "IsTemporary": false, "IsModified": false},
        {"SourceKey": ")"
        + key(0) + R"("}, {"SourceKey": ")" + key(0) + R"("}, {"SourceKey": "gone"}, {}, 7])");
    restart();
    EXPECT_EQ(tabs(), (Lines{"c.pdf selected", " temporary changed", "b.pdf changed"}));

    writeTabFile("[{");
    restart();
    EXPECT_EQ(documents().tabbedDocs().count(), 3);
}

TEST_F(TabsTest, missingFileBecomesTemporaryDocument)
{
    openTab("a.pdf", 3);
    await(documents().suspend());
    QFile::remove(path("a.pdf"));
    restart();
    ASSERT_EQ(documents().tabbedDocs().count(), 1);
    EXPECT_TRUE(documents().tabbedDocs().at(0)->isTemporary());
    EXPECT_EQ(documents().tabbedDocs().at(0)->sourceName.value(), "a.pdf");
    EXPECT_EQ(documents().tabbedDocs().at(0)->pageCount.value(), 3u);
}

// All test files are in a folder for temporary files, where other programs may delete them.
TEST_F(TabsTest, keepsDocumentsSavedInTemporaryFolder)
{
    openTab("read.pdf");
    for (const char* name : {"a.pdf", "b.pdf", "c.pdf"}) {
        const auto doc = openTab(name);
        await(turn(*doc));
        EXPECT_EQ(save(doc), Response::Successful);
    }
    QFile::remove(path("a.pdf"));
    user().answers = {std::nullopt};
    EXPECT_EQ(close(documents().tabbedDocs().at(1)), Response::Canceled);

    await(documents().suspend());
    QFile::remove(path("b.pdf"));
    QFile::remove(path("read.pdf"));
    createPdf("c.pdf", 1); // simulates a mail program that writes the same attachment again
    restart();
    EXPECT_EQ(tabs(),
        (Lines{"read.pdf temporary", "a.pdf temporary changed", "b.pdf temporary changed",
            "c.pdf temporary changed selected"}));
    EXPECT_EQ(close(documents().tabbedDocs().at(0)), Response::Successful);
}

// Files behind a symlink to a hidden folder are not temporary. Synchronization programs use such folders, for example.
TEST_F(TabsTest, detectsSymlinkToTemporaryFolder)
{
    const QByteArray temporary = qgetenv("TMPDIR");
    const QByteArray home = qgetenv("HOME");
    qputenv("TMPDIR", path("tmp").toUtf8());
    qputenv("HOME", path("home").toUtf8());
    for (const auto& [folder, isTemporary] : {std::pair("tmp", true), std::pair("home/.shared", false)}) {
        const auto link = QString("link to %1").arg(isTemporary);
        ASSERT_TRUE(QDir().mkpath(path(folder)) && QFile::link(path(folder), path(link)));
        createPdf(link + "/a.pdf", 1);
        const auto doc = openTab(fileRecord(link + "/a.pdf"));
        await(turn(*doc));
        EXPECT_EQ(save(doc), Response::Successful);
        EXPECT_EQ(doc->scratch()->isSavedInTempFolder(), isTemporary) << folder;
    }
    qputenv("TMPDIR", temporary);
    qputenv("HOME", home);
}

TEST_F(TabsTest, closesTabOfUnresponsiveFile)
{
    const auto file = makeShared<UnresponsiveFile>(createPdf("a.pdf", 1)->data->path(), StorageType::External);
    const auto doc = openTab(UserPdfFile::create(file));
    await(turn(*doc));
    EXPECT_EQ(save(doc), Response::Successful);
    file->isSilent = true;
    EXPECT_EQ(close(doc), Response::Successful);
    file->answer.complete();
}

TEST_F(TabsTest, tabThatIsClosingIsNotRestored)
{
    const auto file = makeShared<UnresponsiveFile>(createPdf("a.pdf", 1)->data->path(), StorageType::External);
    const auto doc = openTab(UserPdfFile::create(file));
    file->isSilent = true;
    const auto closing = documents().removeContextDoc(doc, false);
    EXPECT_TRUE(waitUntil([&] { return documents().tabbedDocs().isEmpty(); }));
    await(documents().suspend());
    restart();
    EXPECT_EQ(tabs(), Lines());
    await(closing);
    file->answer.complete();
}

TEST_F(TabsTest, reportsUnrestorableTabOnce)
{
    openTab("a.pdf");
    const auto copy = openTab("b.pdf")->scratch()->scratchFile()->path();
    await(documents().suspend());
    replaceFile(copy, "no PDF");
    QFile::remove(path("b.pdf"));
    for (const std::size_t alerts : {1u, 0u}) {
        restart();
        EXPECT_EQ(tabs(), Lines{"a.pdf selected"});
        EXPECT_EQ(user().shown.size(), alerts);
        await(documents().suspend());
    }
}

// A file may be unreadable for a moment, because another program is writing it.
TEST_F(TabsTest, temporarilyUnreadableFileHasNoEdits)
{
    openTab("a.pdf");
    openTab("b.pdf");
    const auto whole = contentOf("b.pdf");
    for (const char* const part : {"%%EOF", "no PDF %%EOF"}) {
        await(documents().suspend());
        replaceFile(path("b.pdf"), part);
        restart();
        EXPECT_EQ(tabs(), Lines{"a.pdf selected"});
        await(documents().suspend());
        replaceFile(path("b.pdf"), whole);
        restart();
        EXPECT_EQ(tabs(), (Lines{"a.pdf selected", "b.pdf"}));
        EXPECT_TRUE(user().shown.empty());
        await(documents().selectDocument(documents().tabbedDocs().at(1)->docId));
    }
}

// At the start, only the selected document is opened.
TEST_F(TabsTest, unopenedTabKeepsItsEdits)
{
    for (const char* name : {"a.pdf", "b.pdf"})
        await(turn(*openTab(name)));
    openTab("c.pdf");
    for (int start = 0; start < 2; ++start) {
        await(documents().suspend());
        restart();
        EXPECT_EQ(tabs(), (Lines{"a.pdf changed", "b.pdf changed", "c.pdf selected"}));
        EXPECT_FALSE(documents().tabbedDocs().at(0)->isReady());
    }
    user().answers = {true};
    EXPECT_EQ(close(documents().tabbedDocs().at(0)), Response::Successful);
    EXPECT_EQ(turns(*read("a.pdf")), 1);

    const auto second = documents().tabbedDocs().at(0);
    EXPECT_EQ(await(documents().selectDocument(second->docId)).status, Response::Successful);
    EXPECT_EQ(turns(*second), 1);
    user().answers = {false};
    EXPECT_EQ(await(documents().removeAllContextDocs()).status, Response::Successful);
    restart();
    EXPECT_EQ(tabs(), Lines{});
}

TEST_F(TabsTest, selectingDamagedTabKeepsSelection)
{
    const auto copy = openTab("a.pdf")->scratch()->scratchFile()->path();
    openTab("b.pdf");
    await(documents().suspend());
    replaceFile(copy, "no PDF");
    QFile::remove(path("a.pdf"));
    restart();
    const auto damaged = documents().tabbedDocs().at(0);
    EXPECT_EQ(await(documents().selectDocument(damaged->docId)).status, Response::Failed);
    EXPECT_EQ(tabs(), Lines{"b.pdf selected"});
    EXPECT_EQ(user().shown.size(), 1u);
    EXPECT_TRUE(QFile::exists(damaged->scratch()->scratchFile()->path())); // kept, because the user may repair it
}

TEST_F(TabsTest, crashingDocumentIsNotOpenedAutomatically)
{
    openTab("a.pdf");
    const auto key = openTab("b.pdf", 1, false)->sourceKey().toUtf8();
    ASSERT_TRUE(waitUntil([&] { return contentOf("Data 0/ActiveDocuments.json").contains(key); }));
    restart();
    EXPECT_EQ(tabs(), (Lines{"a.pdf selected", "b.pdf"}));
    const auto fatal = documents().tabbedDocs().at(1);
    EXPECT_TRUE(await(fatal->thumbCache()->getThumb(1, 50, 50)).isEmpty());
    EXPECT_EQ(close(documents().tabbedDocs().at(0)), Response::Successful);
    EXPECT_EQ(tabs(), Lines{"b.pdf"});
    EXPECT_FALSE(fatal->isReady());

    restart(); // the document may still crash the program, so it is not opened
    EXPECT_EQ(tabs(), Lines{"b.pdf"});
    const auto chosen = documents().tabbedDocs().at(0);
    await(documents().selectDocument(chosen->docId));
    await(chosen->onRendered());
    restart();
    EXPECT_EQ(tabs(), Lines{"b.pdf selected"});
}

TEST_F(TabsTest, oneTabIsSelected)
{
    std::vector<Doc> docs;
    for (const char* name : {"a.pdf", "b.pdf", "c.pdf"})
        docs.push_back(openTab(name));
    const auto selected = [&] { return documents().selectedContextDoc().value(); };
    EXPECT_EQ(selected(), docs[2]);
    await(documents().selectNextDoc());
    EXPECT_EQ(selected(), docs[0]);
    await(documents().selectPreviousDoc());
    EXPECT_EQ(selected(), docs[2]);
    EXPECT_EQ(await(documents().selectDocument(docs[2]->docId)).status, Response::AlreadyExists);
    EXPECT_EQ(await(documents().tabDocument(docs[2])).status, Response::AlreadyExists);
    EXPECT_THROW(await(documents().selectDocument(QUuid::createUuid())), ArgumentError);

    // The latest request wins, even while an earlier one still waits for its document.
    docs[0]->setLoadingState(DocLoadingState::Opening);
    const auto early = documents().selectDocument(docs[0]->docId);
    const auto late = documents().selectDocument(docs[1]->docId);
    EXPECT_FALSE(early.isDone());
    docs[0]->setLoadingState(DocLoadingState::Ready);
    EXPECT_EQ(await(early).status, Response::Canceled);
    EXPECT_EQ(await(late).status, Response::Successful);
    EXPECT_EQ(selected(), docs[1]);

    // Closing a document selects its neighbor.
    EXPECT_EQ(close(docs[1]), Response::Successful);
    EXPECT_EQ(selected(), docs[2]);
    EXPECT_EQ(close(docs[2]), Response::Successful);
    EXPECT_EQ(selected(), docs[0]);
    EXPECT_EQ(close(docs[0]), Response::Successful);
    EXPECT_EQ(selected(), nullptr);
    EXPECT_EQ(documents().tabbedDocs().count(), 0);
}

TEST_F(TabsTest, closingAsksAboutChanges)
{
    const auto doc = openTab("a.pdf");
    await(turn(*doc));
    user().answers = {std::nullopt, true, false};
    EXPECT_EQ(close(doc), Response::Canceled);
    EXPECT_EQ(tabs(), Lines{"a.pdf changed selected"});
    EXPECT_EQ(user().shown.back(),
        "Save Changes?|There are unsaved changes in “a.pdf”. Would you like to save this document?|Save|"
        "Discard Changes|Cancel");

    EXPECT_EQ(close(doc), Response::Successful);
    EXPECT_EQ(turns(*read("a.pdf")), 1);

    const auto again = openTab(fileRecord("a.pdf"));
    await(turn(*again));
    EXPECT_EQ(close(again), Response::Successful);
    EXPECT_EQ(turns(*read("a.pdf")), 1);
    EXPECT_EQ(user().shown.size(), 3u);
}

// The last stroke may still be pending when the user closes the document.
TEST_F(TabsTest, closingWaitsForTheLastEditBeforeItAsks)
{
    const auto doc = openTab("a.pdf");
    auto busy = await(doc->lockEdits());
    const auto edit = turn(*doc);
    user().answers = {true};
    const auto closing = documents().removeContextDoc(doc, false);
    busy.release();
    EXPECT_TRUE(await(closing).isSuccessful());
    await(edit);
    EXPECT_EQ(turns(*read("a.pdf")), 1);
}

// The view shows the closed document until the next one is ready. Edits that are requested meanwhile fail with an
// error.
TEST_F(TabsTest, rejectsEditsOfClosingDocument)
{
    const auto next = openTab("a.pdf");
    const auto doc = openTab("b.pdf");
    next->setLoadingState(DocLoadingState::Opening);
    const auto closing = documents().removeContextDoc(doc, false);
    ASSERT_TRUE(waitUntil([&] { return documents().tabbedDocs().count() == 1; }));
    EXPECT_THROW(await(turn(*doc)), ObjectDisposedError);
    next->setLoadingState(DocLoadingState::Ready);
    EXPECT_TRUE(await(closing).isSuccessful());
}

TEST_F(TabsTest, closingAllAsksOnce)
{
    openTab("a.pdf");
    const auto second = openTab("b.pdf");
    const auto third = openTab("c.pdf");
    await(turn(*second));
    user().answers = {std::nullopt, std::nullopt, true, false, true};
    EXPECT_EQ(await(documents().removeAllContextDocs()).status, Response::Canceled);
    await(turn(*third));
    EXPECT_EQ(await(documents().removeAllContextDocs()).status, Response::Canceled);
    const QString question = "Save Changes?|There are unsaved changes in %1. Would you like to save?|Save All|Discard "
                             "Changes|Cancel";
    EXPECT_EQ(user().shown, (std::vector{question.arg("1 document"), question.arg("2 documents")}));

    QFile::setPermissions(path("c.pdf"), QFileDevice::ReadOwner);
    EXPECT_EQ(await(documents().removeAllContextDocs()).status, Response::Canceled);
    EXPECT_EQ(tabs(), (Lines{"a.pdf", "b.pdf", "c.pdf changed selected"}));

    QFile::setPermissions(path("c.pdf"), QFileDevice::ReadOwner | QFileDevice::WriteOwner);
    EXPECT_EQ(await(documents().removeAllContextDocs()).status, Response::Successful);
    EXPECT_EQ(turns(*read("c.pdf")), 1);
    EXPECT_EQ(tabs(), Lines{});
    restart();
    EXPECT_EQ(tabs(), Lines{});
}

TEST_F(TabsTest, protectedDocumentIsUnlockedOnce)
{
    createPdf("a.pdf", 1);
    replaceFile(path("a.pdf"), qpdf::encrypted(contentOf("a.pdf"), "secret", "owner"));
    const auto doc = openTab(fileRecord("a.pdf"));
    EXPECT_EQ(await(documents().unlockDocument(doc, "wrong")).status, Response::Unauthorized);
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::PasswordRequired);
    EXPECT_EQ(await(documents().unlockDocument(doc, "secret")).status, Response::Successful);
    EXPECT_EQ(doc->loadingState.value(), DocLoadingState::Ready);
    try {
        await(documents().unlockDocument(doc, "secret"));
        FAIL();
    } catch (const ArgumentError& error) {
        EXPECT_EQ(error.message(), "Document is already unlocked.");
    }
}

TEST_F(TabsTest, keepsEditsOfLockedDocument)
{
    createPdf("a.pdf", 1);
    replaceFile(path("a.pdf"), qpdf::encrypted(contentOf("a.pdf"), "secret", "owner"));
    const auto doc = openTab(fileRecord("a.pdf"));
    await(documents().unlockDocument(doc, "secret"));
    await(turn(*doc));
    await(documents().suspend());
    for (int start = 0; start < 2; ++start) {
        restart();
        EXPECT_EQ(tabs(), Lines{"a.pdf changed selected"});
        await(documents().suspend());
    }
    const auto restored = documents().tabbedDocs().at(0);
    EXPECT_TRUE(await(documents().unlockDocument(restored, "secret")).isSuccessful());
    EXPECT_EQ(turns(*restored), 1);
    EXPECT_EQ(save(restored), Response::Successful);
    EXPECT_EQ(tabs(), Lines{"a.pdf selected"});
}

TEST_F(TabsTest, reportsFailedAutosave)
{
    const auto doc = openTab("a.pdf");
    await(doc->saveScratch()); // waits until the note next to the working copy is written
    const auto folder = doc->scratch()->directory()->path();
    ASSERT_TRUE(QDir().rename(folder, path("elsewhere")));
    await(turn(*doc));
    EXPECT_TRUE(waitUntil([&] { return !user().shown.empty(); }));
    ASSERT_TRUE(QDir().rename(path("elsewhere"), folder));
    EXPECT_TRUE(user().shown.front().startsWith(
        "Unable to keep changes|The latest changes to “a.pdf” could not be written to the disk:\n\n"));
}

TEST_F(TabsTest, shorterHistoryAppliesToOpenDocuments)
{
    const auto doc = openTab("a.pdf");
    program().settings_.maxHistoryStates.set(1);
    for (int edit = 0; edit < 3; ++edit)
        await(turn(*doc));
    for (int step = 0; step < 3; ++step)
        await(doc->undo());
    EXPECT_EQ(turns(*doc), 2);
}

} // namespace
