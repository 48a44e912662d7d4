#include <App.h>
#include <document/IPdfPage.h>
#include <framework/Delay.h>
#include <platform/FileWrapper.h>
#include <presentation/dialogs/MessageViewModel.h>
#include <QApplication>
#include <QDialog>
#include <QImage>
#include <SheetDialogService.h>
#include <SheetPrintManager.h>
#include <support/ProgramFixture.h>

using namespace std::chrono_literals;

namespace {

// Fake of the main window. Simulates a user who skips the news and the introduction, or who closes the window at once.
class FakeWindow : public IAppWindow {
public:
    int shown = 0;
    bool hasSplash = false;
    bool isClosedAtOnce = false;
    QStringList skipped;

    void load() override { }
    void show(SplashViewModel& splash) override
    {
        if (std::exchange(hasSplash, true))
            return;
        QObject::connect(&splash, &SplashViewModel::whatsNewVMChanged, &splash, [this, &splash] {
            if (!splash.whatsNewVM())
                return;
            skipped << "news";
            isClosedAtOnce ? splash.cancel() : splash.whatsNewVM()->closeDialog();
        });
        QObject::connect(&splash, &SplashViewModel::screenChanged, &splash, [this, &splash] {
            skipped << "intro";
            splash.commandExit.execute();
        });
    }
    void show(WorkspaceViewModel&) override { ++shown; }
};

// Simulates a document view while the user draws a stroke and has a text editor open. Records how both are ended.
class BusyDocumentView : public IDocumentView, public IOpenEditor {
public:
    QStringList done;

    Subscription createHighlight(quint32, const Rectangle2D&) override { return {}; }
    void showRegion(quint32, const Rectangle2D&) override { }
    Task<> finishOpenEditors() override { return note("stroke ended"); }
    Task<> commitOpenEditors() override { return completedTask(); }
    Task<> commit() override { return note("text ended"); }
    Task<> store() override { return note("text stored"); }

private:
    Task<> note(const char* what)
    {
        done << what;
        return completedTask();
    }
};

// Starts the program as the desktop does, with dialogs that the test answers.
class AppTest : public ProgramTest, public Bootstrapper {
protected:
    ~AppTest() override
    {
        if (workspace())
            await(workspace()->disposeAsync());
    }

    const IDocuments::Documents& tabs() const { return Bootstrapper::context().documents().tabbedDocs(); }
    // Creates a PDF file with the given number of pages.
    QString createFile(const QString& name, quint32 pageCount)
    {
        PdfService service;
        write("cache/" + name, {});
        auto& documents = Bootstrapper::context().documents();
        const PaperSize letter(PageType::USLetter);
        const auto document = await(documents.createAndSelectContextDoc("New", pageCount, letter, 0xFFFFFFFF)).result;
        await(document->saveScratchAndCopyTo(makeShared<FileWrapper>(path("cache/" + name), StorageType::External)));
        await(documents.removeContextDoc(document, true));
        return path("cache/" + name);
    }

    FakeWindow window;
    App app{*this, window};
    bool isSlow = false; // delays the start until the splash screen is shown

private:
    Task<AppContextSettings> createServices() override
    {
        while (isSlow && !window.hasSplash)
            co_await delay(10ms);
        co_return services();
    }
};

} // namespace

TEST_F(AppTest, concurrentRequestsStartTheProgramOnce)
{
    const auto start = app.onActivated("quillmark:forcesaveas=TRUE&EnableFileLogging=False");
    const auto other = app.onLaunched();
    await(start);
    await(other);
    EXPECT_EQ(window.shown, 1);
    auto& settings = Bootstrapper::context().settings();
    EXPECT_TRUE(settings.isForceSaveAs.value());
    await(app.onActivated("quillmark:ForceSaveAs=False"));
    EXPECT_TRUE(settings.isForceSaveAs.value()); // the argument only has an effect when the program starts
    app.onOrientationChanged(Qt::PortraitOrientation);
    EXPECT_EQ(analytics->calls.back(), "App|OrientationChanged|Portrait");
}

TEST_F(AppTest, firstStartShowsNewsAndIntroduction)
{
    await(app.onLaunched());
    EXPECT_EQ(window.skipped, QStringList({"news", "intro"}));
    EXPECT_EQ(window.shown, 1);
}

TEST_F(AppTest, slowStartShowsTheSplashScreen)
{
    isSlow = true;
    await(app.onLaunched());
    EXPECT_EQ(window.shown, 1);
}

TEST_F(AppTest, closingTheWindowDuringTheNewsCancelsTheStart)
{
    window.isClosedAtOnce = true;
    const auto first = app.onLaunched();
    const auto second = app.onLaunched();
    EXPECT_THROW(await(first), CanceledError);
    EXPECT_THROW(await(second), CanceledError);
    EXPECT_THROW(await(app.launched()), CanceledError);
    EXPECT_EQ(window.shown, 0);
    EXPECT_FALSE(Bootstrapper::context().settings().hasSeenWhatsNew.value());
    await(Bootstrapper::context().suspend()); // as the program does before it exits
}

TEST_F(AppTest, filesOpenInOrderAndWithoutDuplicates)
{
    await(app.onLaunched());
    const QString one = createFile("one.pdf", 1);
    const QString invoice = createFile("invoice", 2); // a PDF file without the extension
    await(app.onFileActivated({one, invoice, one}));
    ASSERT_EQ(tabs().count(), 2);
    EXPECT_EQ(tabs().at(0)->sourceName.value(), "one.pdf");
    EXPECT_EQ(tabs().at(1)->pageCount.value(), 2);
    for (int i = 0; i < 2; ++i) {
        await(Bootstrapper::context().documents().removeAllContextDocs());
        await(app.onFileActivated({one}));
    }
    auto& files = Bootstrapper::context().files();
    EXPECT_EQ(files.recentFiles().count(), 2);
    for (const auto& file : files.recentFiles())
        EXPECT_FALSE(QImage::fromData(await(files.getThumbnail(file, 1, 40, 60)).result).isNull())
            << file->name.toStdString();
}

TEST_F(AppTest, dataOfClearedRecentFilesIsRemovedOnExit)
{
    await(app.onLaunched());
    await(app.onFileActivated({createFile("secret.pdf", 1)}));
    await(Bootstrapper::context().documents().removeAllContextDocs());
    await(Bootstrapper::context().files().clearRecent());
    EXPECT_TRUE(read("data/FutureAccess.json").contains("secret"));
    {
        const auto opening = Bootstrapper::context().notifications().showProgress("Opening another one");
        await(app.onSuspending());
        // Kept, because the working copy of the other document may exist already.
        EXPECT_FALSE(QDir(path("data/v2/Scratch")).isEmpty());
    }
    await(app.onSuspending());
    EXPECT_TRUE(QDir(path("data/v2/Scratch")).isEmpty());
    EXPECT_TRUE(waitUntil([&] { return !read("data/FutureAccess.json").contains("secret"); }));
}

TEST_F(AppTest, voiceCommandsCreateDocuments)
{
    struct Case {
        const char* name;
        QStringList texts;
        quint32 pages; // number of pages of the new document, 0 if none is created
    };
    await(app.onLaunched());
    for (const auto& [name, texts, pages] :
        std::vector<Case>{{"CreateMultiPage", {"US Letter", "x"}, 1}, {"CreateMultiPage", {"A5", "2"}, 2},
            {"CreateMultiPage", {"A5", "0"}, 1}, {"CreateMultiPage", {"a4", "2"}, 0}, {"Dance", {"A4"}, 0}}) {
        const int count = tabs().count();
        await(app.processVoiceCommands(name, texts));
        ASSERT_EQ(tabs().count(), count + (pages > 0 ? 1 : 0)) << name << texts.join(' ').toStdString();
        if (pages > 0)
            EXPECT_EQ(tabs().at(count)->pageCount.value(), pages);
    }
    const auto page = tabs().at(0)->getPage(1);
    EXPECT_EQ(page->paperSize().type(), PageType::USLetter);
    EXPECT_EQ(tabs().at(0)->sourceName.value(), "New Document");
}

TEST_F(AppTest, dialogsOpenInTheWindowAndAreCanceledWhenItCloses)
{
    await(app.onLaunched());
    SheetDialogService dialogs([this] { return workspace(); });
    const auto ask = [&] {
        return dialogs.confirm("Save Changes?", "", "Save", "Discard Changes", "Cancel", Enter::Accepts);
    };
    const auto sheet = [&] { return dynamic_cast<MessageViewModel*>(workspace()->dialogVM()); };

    const auto first = ask();
    const auto second = ask();
    ASSERT_TRUE(waitUntil([&] { return sheet() != nullptr; }));
    EXPECT_EQ(sheet()->answers, QStringList({"Save", "Discard Changes", "Cancel"}));
    sheet()->commandAnswer.execute(1);
    EXPECT_EQ(await(first), false);

    // Closing the window cancels the open question, so that code that waits for the answer continues.
    ASSERT_TRUE(waitUntil([&] { return sheet() != nullptr; }));
    await(app.onSuspending());
    EXPECT_EQ(await(second), std::nullopt);

    // The same happens to a question that a running save asks while the program is ending.
    await(app.onResuming());
    const auto document = await(Bootstrapper::context().documents().createAndSelectContextDoc(
                                    "New", 1, PaperSize(PageType::USLetter), 0xFFFFFFFF))
                              .result;
    const auto save = [&]() -> Task<std::optional<bool>> {
        document->setSavingState(LoadingState::Loading);
        const ScopedRelease ending([&] { document->setSavingState(LoadingState::LoadFailed); });
        co_await delay(100ms);
        co_return co_await ask();
    };
    const auto saving = save();
    await(app.onSuspending());
    EXPECT_EQ(await(saving), std::nullopt);
    EXPECT_EQ(toasts->shown.size(), 1); // notifies the user that the document was not saved

    // Questions that are asked after the window has closed are shown in a window of their own.
    const auto third = ask();
    ASSERT_TRUE(waitUntil([] { return QApplication::activeModalWidget() != nullptr; }));
    qobject_cast<QDialog*>(QApplication::activeModalWidget())->reject();
    EXPECT_EQ(await(third), std::nullopt);
}

TEST_F(AppTest, messagesAndPrintDialogWaitUntilTheUserStopsWriting)
{
    await(app.onLaunched());
    SheetDialogService dialogs([this] { return workspace(); });
    SheetPrintManager printers({}, {}, [this] { return workspace(); });
    PrintJob job;
    job.pageCount = 1;
    job.completed = [] { };
    const std::function<Task<>()> cases[] = {
        [&] { return dialogs.send("Unable to print", "The printer has stopped."); },
        [&] { return printers.print(job); },
    };
    for (const auto& come : cases) {
        userActivity->sinceStroke = 100ms;
        const auto coming = come();
        EXPECT_FALSE(waitUntil([&] { return workspace()->dialogVM() != nullptr; }, 700));
        userActivity->sinceStroke = 1s;
        ASSERT_TRUE(waitUntil([&] { return workspace()->dialogVM() != nullptr; }));
        workspace()->commandCancelDialog.execute();
        await(coming);
    }
}

TEST_F(AppTest, newPrintDialogReplacesThePreviousOne)
{
    await(app.onLaunched());
    SheetPrintManager printers({}, {}, [this] { return workspace(); });
    std::vector<int> ended(2);
    for (std::size_t i = 0; i < ended.size(); ++i) {
        PrintJob job;
        job.title = QString::number(i);
        job.pageCount = 1;
        job.completed = [&ended, i] { ++ended[i]; };
        await(printers.print(std::move(job)));
    }
    EXPECT_TRUE(waitUntil([&] { return ended == std::vector{1, 0}; }));
    auto* const sheet = dynamic_cast<PrintViewModel*>(workspace()->dialogVM());
    ASSERT_TRUE(sheet);
    EXPECT_EQ(sheet->documentName(), "1");
    workspace()->commandCancelDialog.execute();
    EXPECT_TRUE(waitUntil([&] { return ended == std::vector{1, 1}; }));
    EXPECT_FALSE(workspace()->dialogVM());
}

TEST_F(AppTest, textIsStoredBeforeSleepWithoutClosingEditorsOrDialogs)
{
    await(app.onLaunched());
    await(app.processVoiceCommands("CreateSinglePage", {"A4"}));
    const auto reader = std::make_shared<BusyDocumentView>();
    tabs().at(0)->attachView(*reader);
    tabs().at(0)->openEditors.add(reader);
    SheetDialogService dialogs([this] { return workspace(); });
    const auto question = dialogs.confirm("Save Changes?", "", "Save", "Cancel", Enter::Accepts);
    ASSERT_TRUE(waitUntil([&] { return workspace()->dialogVM() != nullptr; }));

    await(app.onBeforeSleep());
    EXPECT_EQ(reader->done, QStringList({"stroke ended", "text stored"}));
    EXPECT_FALSE(question.isDone());

    tabs().at(0)->openEditors.remove(*reader);
    tabs().at(0)->detachView(*reader);
    workspace()->commandCancelDialog.execute();
    await(question);
}

TEST_F(AppTest, notificationsBecomeDialogsWithoutANotificationService)
{
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    const auto services = await(Bootstrapper::createServices());
    const QStringList notices{"Unable to save", "Unable to undo"};
    for (const QString& notice : notices)
        services.toastService->create(notice, false, false, {});
    await(app.onLaunched()); // the notices are shown only after the window has appeared
    for (const QString& notice : notices) {
        const auto sheet = [&] { return dynamic_cast<MessageViewModel*>(workspace()->dialogVM()); };
        ASSERT_TRUE(waitUntil([&] { return sheet() && sheet()->message == notice; }));
        sheet()->commandAnswer.execute(0);
    }
}
