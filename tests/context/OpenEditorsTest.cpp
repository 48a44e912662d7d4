#include "DocumentsFixture.h"

#include <document/SearchQueries.h>
#include <framework/Delay.h>

#include <QDirIterator>

namespace {

// View in which the user has entered text without leaving the field.
class TypingView : public IDocumentView {
public:
    TypingView(ContextDoc& document, std::function<Task<>()> keepText)
        : _document(document), _keepText(std::move(keepText))
    {
        _document.attachView(*this);
    }
    ~TypingView() override { _document.detachView(*this); }

    bool isRefused = false; // makes the document refuse the text

    Subscription createHighlight(quint32, const Rectangle2D&) override { return {}; }
    void showRegion(quint32, const Rectangle2D&) override { }
    Task<> finishOpenEditors() override
    {
        co_await delay(std::chrono::milliseconds(5));
        if (isRefused)
            throw InvalidOperationError("The field is locked.");
        if (!std::exchange(_isFinished, true))
            co_await _keepText();
    }

private:
    ContextDoc& _document;
    const std::function<Task<>()> _keepText;
    bool _isFinished = false;
};

class OpenEditorsTest : public DocumentsTest {
protected:
    // Opens a view whose pending text becomes a note on page 2.
    std::unique_ptr<TypingView> type(const Doc& doc)
    {
        return std::make_unique<TypingView>(*doc, [doc] { return annotate(*doc, 2); });
    }
    bool hasNote(const QString& path) const
    {
        const QFileInfo file(path);
        // Searches the subfolders, too, because temporary copies are in subfolders with random names.
        QDirIterator found(file.path(), {file.fileName()}, QDir::Files, QDirIterator::Subdirectories);
        const auto pdf = await(pdfService->open(makeShared<FileWrapper>(found.next(), StorageType::External), false));
        pdf->initialize();
        return !pdf->searchPages(PageSearchQuery().hasAnnotations()).empty();
    }
};

} // namespace

TEST_F(OpenEditorsTest, writtenFilesContainPendingText)
{
    const auto pick = [&] { program().fileService->picks.push_back(createPdf("target.pdf", 9)->data); };
    struct Case {
        const char* operation;
        std::function<void(const Doc&)> run;
        QString file;
    };
    const QString copies = program().temporaryStorage()->path() + '/';
    const std::vector<Case> cases{
        {"save", [&](const Doc& doc) { save(doc); }, path("save.pdf")},
        {"save as",
            [&](const Doc& doc) {
                pick();
                await(documents().saveDocumentAs(doc, {.isAnnotatedPagesOnly = true}));
            },
            path("target.pdf")},
        {"share", [&](const Doc& doc) { await(documents().share(doc)); }, copies + "share.pdf"},
        {"print", [&](const Doc& doc) { await(documents().print(doc, true)); }, ""}, // creates no file
        {"close",
            [&](const Doc& doc) {
                user().answers = {true};
                EXPECT_EQ(close(doc), Response::Successful);
            },
            path("close.pdf")},
    };
    for (const auto& [operation, run, file] : cases) {
        SCOPED_TRACE(operation);
        const auto doc = openTab(QString(operation) + ".pdf", 3);
        const auto view = type(doc);
        run(doc);
        EXPECT_TRUE(file.isEmpty() || hasNote(file));
    }
    EXPECT_EQ(program().printer->printedPages, std::vector<quint32>{1});
}

TEST_F(OpenEditorsTest, suspendStoresPendingText)
{
    const auto doc = openTab("a.pdf", 2);
    {
        const auto view = type(doc);
        await(documents().suspend());
    }
    restart();
    EXPECT_EQ(tabs(), std::vector<std::string>{"a.pdf changed selected"});
}

TEST_F(OpenEditorsTest, storesTextDuringContinuousTyping)
{
    const auto doc = openTab("a.pdf", 2);
    const auto view = type(doc);
    EXPECT_TRUE(waitUntil([&] {
        doc->openEditors.onTyping();
        return doc->changeCount.value() > 0;
    }));
}

TEST_F(OpenEditorsTest, workingCopyKeepsRetractedTextUntilReplaced)
{
    const auto doc = openTab("a.pdf", 2);
    const auto isOnDisk = [&] { return hasNote(doc->scratch()->scratchFile()->path()); };
    await(annotate(*doc, 2));
    ASSERT_TRUE(waitUntil(isOnDisk));
    EXPECT_TRUE(await(doc->retract(doc->newestStep())));
    EXPECT_FALSE(waitUntil([&] { return !isOnDisk(); }, 500));
    await(doc->openEditors.awaitStored({})); // the editor is closed without further text
    EXPECT_TRUE(waitUntil([&] { return !isOnDisk(); }));
}

TEST_F(OpenEditorsTest, reportsRejectedTextAndCancelsOperation)
{
    const auto doc = openTab("a.pdf", 2);
    const auto before = contentOf("a.pdf");
    const auto view = type(doc);
    view->isRefused = true;
    EXPECT_EQ(save(doc), Response::Failed);
    EXPECT_EQ(user().shown.back(), "Unable to save|“" + path("a.pdf") + "”\n\nThe field is locked.");
    EXPECT_EQ(contentOf("a.pdf"), before);
    EXPECT_EQ(close(doc), Response::Failed);
    EXPECT_EQ(user().shown.back(), "Unable to save what you typed|The field is locked.");
    await(documents().print(doc, false));
    EXPECT_EQ(user().shown.back(), "Unable to print|The field is locked.");
    EXPECT_EQ(documents().tabbedDocs().count(), 1);
    EXPECT_TRUE(await(documents().removeContextDoc(doc, true)).isSuccessful());
}
