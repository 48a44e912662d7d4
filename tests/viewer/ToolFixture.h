#pragma once

#include <context/documents/IDocuments.h>
#include <context/IAppContext.h>
#include <context/INotification.h>
#include <context/settings/ISettings.h>
#include <context/tools/Tool.h>
#include <document/SearchQueries.h>
#include <drawing/Conversions.h>
#include <framework/Delay.h>
#include <pdf/PdfRuduRasterizer.h>
#include <support/ContextFixture.h>
#include <support/Desk.h>
#include <viewer/DocumentViewer.h>
#include <viewer/pages/DocumentViewerPage.h>

// Settings that only exist during the test.
class TestSettings : public ISettings {
public:
    explicit TestSettings(const std::shared_ptr<SettingsStore>& store) : ISettings(store, store) { }
    Task<> reset() override { return completedTask(); }
};

// Implements only what tools use: reading the selected document, and selecting another one.
class TestDocuments : public IDocuments {
public:
    using Doc = std::shared_ptr<ContextDoc>;
    using FileResponse = ContextResponseWith<std::shared_ptr<IFile>>;

    const ObservableReadOnly<IDocuments, Doc>& selectedContextDoc() const override { return _readOnlySelected; }
    Task<ContextResponse> selectDocument(std::optional<QUuid> id) override
    {
        selectedIds.push_back(id.value());
        co_return ContextResponseType::Successful;
    }

    Observable<IDocuments, Doc> selected{this};
    std::vector<QUuid> selectedIds;

private:
    [[noreturn]] static void fail() { throw InvalidOperationError("The tools should not need this."); }

    const Documents& tabbedDocs() const override { fail(); }
    Doc findTab(const QString&) const override { fail(); }
    Task<DocumentResponse> createContextDoc(std::shared_ptr<UserPdfFile>, ContextDocStub) override { fail(); }
    Task<DocumentResponse> createAndSelectContextDoc(QString, quint32, PaperSize, ColorComponents) override { fail(); }
    Task<DocumentResponse> createAndSelectContextDoc(QString, quint32, PaperSize, PageOverlayMode) override { fail(); }
    Task<DocumentResponse> createAndSelectContextDoc(QString, quint32, std::shared_ptr<IFile>) override { fail(); }
    Task<ContextResponse> tabDocument(Doc) override { fail(); }
    Task<> selectNextDoc() override { fail(); }
    Task<> selectPreviousDoc() override { fail(); }
    Task<ContextResponse> unlockDocument(Doc, QString) override { fail(); }
    Task<ContextResponse> removeContextDoc(Doc, bool) override { fail(); }
    Task<ContextResponse> removeAllContextDocs() override { fail(); }
    Task<> untilClosed(QString, std::stop_token) override { fail(); }
    Task<ContextResponse> saveDocument(Doc) override { fail(); }
    Task<ContextResponse> saveDocumentAs(Doc, SaveAsOptions) override { fail(); }
    Task<FileResponse> cloneDocScratchToTempFile(Doc) override { fail(); }
    Task<> share(Doc) override { fail(); }
    Task<> print(Doc, bool) override { fail(); }

    const ObservableReadOnly<IDocuments, Doc> _readOnlySelected{selected};
};

// Program context for tools. Only provides the settings, the documents and the notices.
class TestContext : public IAppContext, public INotification {
public:
    explicit TestContext(const QString& settingsFile) : store(SettingsStore::open(settingsFile)) { }

    bool isInitialized() const override { return true; }
    bool isTouchEnabled() const override { return true; }
    ISettings& settings() override { return _settings; }
    INotification& notifications() override { return *this; }
    IFiles& files() override { return absent<IFiles>(); }
    IAnalytics& analytics() override { return absent<IAnalytics>(); }
    ITranslation& translation() override { return absent<ITranslation>(); }
    INavigation& navigation() override { return absent<INavigation>(); }
    ITools& tools() override { return absent<ITools>(); }
    TestDocuments& documents() override { return _documents; }
    ICampaign& campaign() override { return absent<ICampaign>(); }
    ISystemInfo& systemInfo() override { return absent<ISystemInfo>(); }
    const IUserActivity& userActivity() const override { return absent<IUserActivity>(); }
    bool isSideLoaded() const override { return false; }
    bool isPreInstalled() const override { return false; }
    bool isBeta() const override { return false; }
    void attachPreInitializer(std::function<Task<>()>) override { }
    void attachPostInitializer(std::function<Task<>()>) override { }
    Task<> suspend() override { return completedTask(); }
    Task<> reset() override { return completedTask(); }

    void notify(QString message, std::function<void()>) override { notices << message; }
    void notify(QString, QString message, std::function<void()>, bool) override { notices << message; }
    Task<> alert(QString, QString message, SeverityLevel) override
    {
        notices << message;
        return completedTask();
    }
    Task<bool> confirm(QString, QString, QString, QString, Enter) override { co_return true; }
    Task<std::optional<bool>> confirm(QString, QString, QString, QString, QString, Enter) override { co_return true; }

    QStringList notices;
    const std::shared_ptr<SettingsStore> store;

private:
    template <class T> static T& absent() { throw InvalidOperationError("The tools should not need this."); }

    TestSettings _settings{store};
    TestDocuments _documents;
};

// Renders pages with the real engine. While `isHeld` is set, the images are delayed, like those of a complex page.
class HeldRasterizer : public IPdfRasterizer {
public:
    Task<ImageContent> rasterize(std::shared_ptr<IPdfPage> page, Rectangle2D bounds, double scale,
        bool includeAnnotations, bool highlightForms, std::stop_token token) override
    {
        pieces.push_back(bounds);
        auto content = co_await _engine.rasterize(page, bounds, scale, includeAnnotations, highlightForms, token);
        while (isHeld && !token.stop_requested())
            co_await delay(std::chrono::milliseconds(1));
        throwIfCancellationRequested(token);
        co_return content;
    }

    bool isHeld = false;
    std::vector<Rectangle2D> pieces; // requested regions

private:
    PdfRuduRasterizer _engine{2};
};

// Shows a page of 400 × 300 points that fills the window, and uses tools on it. Points are in window coordinates.
class ToolTest : public ContextTest {
protected:
    ToolTest()
    {
        const auto engine = rudu::PDFDoc::create();
        for (int i = 0; i < 2; ++i) {
            rudu::Page page = engine->createPage({0, 0, 400, 300});
            page.obj().put("Contents", engine->createStream("300 0 50 300 re f"));
            engine->appendPage(page);
        }
        replaceFile(path("a.pdf"), engine->saveToBuffer());
        doc = open(fileRecord("a.pdf"), {.isTemporary = false, .isModified = false, .sourceKey = "key"});
        viewer.setRasterizer(rasterizer);
        viewer.setDocument(doc);
        show();
    }
    ~ToolTest() override
    {
        rasterizer->isHeld = false;
        viewer.setTool(nullptr);
        viewer.setDocument(nullptr);
        await(context.store->save());
    }

    // Shows the first page at its original size, and waits until it is drawn.
    void show()
    {
        viewer.setDisplayScale(1);
        viewer.layout()->stop();
        await(page().render(viewer.layout()->viewport(), true));
        EXPECT_TRUE(waitUntil([&] { return page().container()->parentItem()->opacity() == 1; }));
    }
    DocumentViewerPage& page() const { return *viewer.pages().front(); }

    // Position and pressure of a pen event.
    struct Reading {
        double x;
        double y;
        double pressure = 1;
    };
    // Draws a stroke. All of its events arrive between two frames.
    void draw(const std::vector<Reading>& stroke)
    {
        desk.pen(QEvent::TabletPress, {stroke.front().x, stroke.front().y}, Qt::LeftButton, Qt::LeftButton,
            stroke.front().pressure);
        for (const Reading& reading : stroke)
            desk.pen(QEvent::TabletMove, {reading.x, reading.y}, Qt::LeftButton, Qt::NoButton, reading.pressure);
        desk.pen(QEvent::TabletRelease, {stroke.back().x, stroke.back().y}, Qt::NoButton, Qt::LeftButton, 0);
    }

    // Renders a frame, and returns a screenshot.
    QImage screen()
    {
        desk.frame();
        return desk.window.grabWindow().convertToFormat(QImage::Format_RGB32);
    }
    QRgb colorAt(int x, int y) { return screen().pixel(x, y); }

    std::vector<std::shared_ptr<IPdfAnnotation>> annotations() const
    {
        return page().page()->searchAnnotations(AnnotationSearchQuery());
    }
    QString getCurrentAuthor() const override
    {
        if (!authorFailure.isEmpty())
            throw InvalidOperationError(authorFailure);
        return "Ann";
    }
    QString authorFailure; // if it is set, adding an annotation fails with this error

    // Waits until all drawn annotations are in the document, and the page was notified of them.
    void settle()
    {
        const auto runQueuedEvents = []() -> Task<> {
            co_await toPool();
            co_await toUi();
        };
        await(doc->lockEdits()).release();
        await(runQueuedEvents());
    }
    void waitForPicture()
    {
        settle();
        await(page().render(viewer.layout()->viewport(), true));
    }

    TestContext context{path("settings.json")};
    std::shared_ptr<HeldRasterizer> rasterizer = std::make_shared<HeldRasterizer>();
    Desk desk;
    DocumentViewer& viewer = desk.add<DocumentViewer>({0, 0, 400, 300});
    Doc doc;
};
