#include <csignal>
#include <document/DataShapes.h>
#include <document/IPdfPage.h>
#include <document/SearchQueries.h>
#include <engine/PDFDoc.h>
#include <framework/Delay.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <QImage>
#include <QRandomGenerator>
#include <support/ProgramFixture.h>
#include <support/Qpdf.h>
#include <unistd.h>

namespace {

class AppContextTest : public ProgramTest {
protected:
    std::shared_ptr<ContextDoc> startWithPage()
    {
        const auto engine = rudu::PDFDoc::create();
        engine->appendPage(engine->createPage({0, 0, 100, 200}));
        write("data/a.pdf", engine->saveToBuffer());
        start();
        const auto file = makeShared<FileWrapper>(path("data/a.pdf"), StorageType::External);
        await(context().files().open(UserFile::create(file)));
        return context().documents().selectedContextDoc().value();
    }
};

// Controller that fails to initialize, and counts the calls of its functions.
class Failing : public ControllerBase {
public:
    using ControllerBase::ControllerBase;
    using ControllerBase::throwIfNotInitialized;

    int starts = 0;
    int suspensions = 0;

private:
    Task<> onInitialize() override
    {
        ++starts;
        co_await toPool();
        throw StorageError("The disk is gone.");
    }
    Task<> onSuspend() override
    {
        ++suspensions;
        return completedTask();
    }
};

} // namespace

TEST_F(AppContextTest, onlyOneProcessUsesTheDataAtATime)
{
    start();
    const auto next = AppContext::create(services());
    EXPECT_FALSE(waitUntil([&] { return next.isDone(); }, 1000));
    await(context().suspend());
    context().releaseData(); // releases the lock before the process ends, because it may still be printing
    EXPECT_NO_THROW(await(await(next)->suspend()));
}

TEST_F(AppContextTest, removesStaleLockWithFormerHostName)
{
    write("data/Lock", "1\nquillmark\nthe-name-this-device-had\n");
    EXPECT_NO_THROW(start());
}

// Some network file systems keep locks on one computer only. The same home folder is opened in a classroom while the
// program is still running in the office.
TEST_F(AppContextTest, stopsWritingAfterTakeoverByAnotherComputer)
{
    const auto turn = [](ContextDoc& doc) {
        return doc.rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise));
    };
    const auto doc = startWithPage();
    await(doc->onRendered());
    await(turn(*doc));
    await(doc->saveScratch());

    ASSERT_TRUE(QFile::remove(path("data/Lock")));
    write("data/Lock", "1\nquillmark\noffice\n"); // on the other computer, only the file is visible, but not the lock
    const auto classroom = await(AppContext::create(services()));
    const auto lock = read("data/Lock");
    const auto sameDoc = classroom->documents().selectedContextDoc().value();
    await(sameDoc->onRendered());
    await(turn(*sameDoc));
    await(sameDoc->saveScratch());
    const auto tabs = read("data/v2/ActiveDocuments.json");

    const auto create = [&] {
        await(context().documents().createAndSelectContextDoc("New", 1, PaperSize(PageType::A4), ColorPalette::white));
    };
    EXPECT_THROW(create(), StorageError);
    await(turn(*doc));
    const auto isTold = [&] {
        return !dialogs->shown.empty() && dialogs->shown.back().contains(QSysInfo::machineHostName());
    };
    EXPECT_TRUE(waitUntil(isTold));
    EXPECT_THROW(await(doc->saveScratch()), StorageError);
    const auto copy = makeShared<FileWrapper>(path("data/b.pdf"), StorageType::External);
    write("data/b.pdf", "");
    await(doc->copyTo(copy));
    EXPECT_TRUE(read("data/b.pdf").endsWith("%%EOF\n"));
    await(context().documents().removeContextDoc(doc, true));
    stop();
    EXPECT_EQ(read("data/Lock"), lock);
    EXPECT_EQ(read("data/v2/ActiveDocuments.json"), tabs);

    await(turn(*sameDoc));
    await(classroom->suspend());
    classroom->releaseData();
    start();
    const auto restored = context().documents().selectedContextDoc().value();
    ASSERT_TRUE(restored);
    EXPECT_EQ(restored->getPage(1)->rotation(), PageRotation::Clockwise270);
}

TEST_F(AppContextTest, controllerCountsAsInitializedAfterFailure)
{
    IAppContext& program = start();
    Failing controller(program, dynamic_cast<IServiceFactory&>(program));
    EXPECT_THROW(controller.throwIfNotInitialized(), InvalidOperationError);
    await(controller.suspend());
    const auto first = controller.initialize();
    await(controller.initialize());
    EXPECT_TRUE(first.isDone());
    EXPECT_EQ(controller.starts, 1);
    EXPECT_NO_THROW(controller.throwIfNotInitialized());
    await(controller.suspend());
    EXPECT_EQ(controller.suspensions, 1);
}

// The user has changed tools, lists and settings. Then one of their files cannot be read during one run.
TEST_F(AppContextTest, unreadableFilesAreNotOverwritten)
{
    const auto use = [&](const QString& name, ColorComponents color) {
        context().settings().setUserFirstName(name);
        context().settings().isInkSmoothing.set(name == "Ann");
        context().tools().selectTool(ToolType::Pen2)->color.set(color);
        await(context().tools().addFavourite(ToolType::Eraser));
        const auto signature = std::make_shared<Signature>();
        signature->path.stroke = color;
        try {
            await(context().tools().addSignature(signature));
        } catch (const StorageError&) { // expected if the file with the signatures is the unreadable one
        }
    };
    start();
    write("data/Plans/a.pdf", "any file");
    const auto files = makeShared<FileService>();
    const auto fileKey =
        await(files->addFutureAccess(makeShared<FileWrapper>(path("data/Plans/a.pdf"), StorageType::External)));
    const auto folderKey =
        await(files->addFutureAccess(makeShared<DirectoryWrapper>(path("data/Plans"), StorageType::External)));
    use("Ann", ColorPalette::green);
    stop();
    write("data/v2/RecentFiles.json", R"([{"StorageType":0,"Key":")" + fileKey.toUtf8() + R"("}])");
    write("data/v2/Directories.json", R"([{"StorageType":0,"Key":")" + folderKey.toUtf8() + R"("}])");

    for (const char* name : {"data/v2/AvailableTools.json", "config/v2/FavouriteTools.json", "data/v2/Signatures.json",
             "data/v2/RecentFiles.json", "data/v2/Directories.json", "data/Settings.json", "config/Settings.json",
             "data/FutureAccess.json"}) {
        // A symlink to itself, and a file that returns an error for each read.
        for (const QString& obstacle : {path(name), QString("/proc/self/mem")}) {
            SCOPED_TRACE(name + (" behind " + obstacle).toStdString());
            dialogs->shown.clear();
            const auto content = read(name);
            ASSERT_TRUE(QFile::rename(path(name), path(name) + ".kept") && QFile::link(obstacle, path(name)));
            start();
            ASSERT_TRUE(QFile::remove(path(name)) && QFile::rename(path(name) + ".kept", path(name)));
            use("Bob", ColorPalette::blue);
            IServiceFactory& program = context();
            const auto picked = makeShared<FileWrapper>(path("data/Plans/a.pdf"), StorageType::External);
            const auto key = await(program.createFileService()->addFutureAccess(picked));
            try {
                await(context().files().addRecent(key));
            } catch (const StorageError&) { // expected if the file with the recent files is the unreadable one
            }
            stop();
            EXPECT_EQ(read(name), content);
            ASSERT_EQ(dialogs->shown.size(), 1u);
            EXPECT_TRUE(dialogs->shown[0].startsWith("Some of your data cannot be read|"));
            EXPECT_TRUE(dialogs->shown[0].contains(path(name))) << dialogs->shown[0].toStdString();
        }
    }
}

TEST_F(AppContextTest, unusableFoldersDoNotAffectOtherData)
{
    const QByteArray tabs = R"([{"SourceKey":"key"}])";
    write("data/v2/ActiveDocuments.json", tabs);
    write("data/v2/Scratch", "a file, no folder");
    QDir().mkpath(path("config/v2/FavouriteTools.json"));
    start();
    EXPECT_EQ(context().documents().tabbedDocs().count(), 0);
    context().settings().setUserFirstName("Ann");
    dialogs->answers = {false};
    EXPECT_ANY_THROW(await(context().suspend())); // the favorites could not be written
    EXPECT_TRUE(read("data/Settings.json").contains("Ann") || read("config/Settings.json").contains("Ann"));
    EXPECT_EQ(read("data/v2/ActiveDocuments.json"), tabs);
    ASSERT_TRUE(QDir().rmdir(path("config/v2/FavouriteTools.json")));
}

// The cache folder contains only temporary files, which can be in another folder.
TEST_F(AppContextTest, startsWithoutCacheFolder)
{
    const QTemporaryDir session;
    qputenv("XDG_RUNTIME_DIR", session.path().toUtf8());
    ASSERT_TRUE(QFile::link("/nowhere", qEnvironmentVariable("XDG_CACHE_HOME")));
    IServiceFactory& program = start();
    EXPECT_TRUE(program.temporaryStorage()->path().startsWith(session.path()));
    stop();
}

TEST_F(AppContextTest, startRemovesOnlyUnusedData)
{
    write("data/v2/Scratch/forgotten/1.jpg", "picture");
    write("data/v2/Scratch/edited/Document.pdf", "edits");
    write("data/v2/Scratch/overwritten/Old version.pdf", "notes that another program has left out");
    write("cache/Temporary/NewFiles/a.pdf", "copy");
    const QString shared = "cache/Temporary/a4d0cbb5-9c3a-4f4e-a3a1-0f4f9a1f6f55/a.pdf";
    write(shared, "in a mail that is still being written");
    const QString unopened = "cache/Temporary/1d3a6f0e-58b1-4c0e-9f0a-6f7a1c1f2b3c";
    write(unopened, "copy of a document that could not be opened");
    write("cache/qmlcache/a.qmlc", "compiled");
    start();
    EXPECT_TRUE(QFile::exists(path(shared)));
    EXPECT_FALSE(QFile::exists(path(unopened)));
    EXPECT_FALSE(QFile::exists(path("data/v2/Scratch/forgotten")));
    EXPECT_EQ(read("data/v2/Scratch/edited/Document.pdf"), "edits");
    EXPECT_TRUE(QFile::exists(path("data/v2/Scratch/overwritten/Old version.pdf")));
    EXPECT_FALSE(QFile::exists(path("cache/Temporary/NewFiles")));
    EXPECT_EQ(read("cache/qmlcache/a.qmlc"), "compiled");

    // Files that a damaged list may refer to are kept, because the user may repair the list.
    stop();
    write("data/v2/Scratch/forgotten/1.jpg", "picture");
    write("data/v2/Scratch/named/1.jpg", "picture");
    write("data/v2/RecentFiles.json", R"([{"StorageType":0,"Key":"named"},)");
    for (int round = 0; round < 2; ++round) {
        start();
        EXPECT_FALSE(QFile::exists(path("data/v2/Scratch/forgotten")));
        EXPECT_EQ(read("data/v2/Scratch/named/1.jpg"), "picture");
    }
}

TEST_F(AppContextTest, restoresTabsAfterRestart)
{
    const auto engine = rudu::PDFDoc::create();
    engine->appendPage(engine->createPage({0, 0, 100, 200}));
    write("data/a.pdf", engine->saveToBuffer());
    start();
    const auto file = UserFile::create(makeShared<FileWrapper>(path("data/a.pdf"), StorageType::External));
    EXPECT_TRUE(await(context().files().open(file)).isSuccessful());
    const auto opened = context().documents().selectedContextDoc().value();
    await(opened->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));

    for (int restart = 0; restart < 2; ++restart) {
        start();
        ASSERT_EQ(context().documents().tabbedDocs().count(), 1);
        const auto doc = context().documents().selectedContextDoc().value();
        EXPECT_EQ(doc->sourcePath.value(), path("data/a.pdf"));
        EXPECT_TRUE(doc->hasUnsavedChanges.value());
        EXPECT_EQ(doc->getPage(1)->rotation(), PageRotation::Clockwise90);
        ASSERT_EQ(context().files().recentFiles().count(), 1);
        EXPECT_EQ(context().files().recentFiles().at(0)->path, path("data/a.pdf"));
    }
}

TEST_F(AppContextTest, suspendFailsUntilEditsAreStored)
{
    const auto doc = startWithPage();
    const auto copy = doc->scratch()->scratchFile()->path();
    ASSERT_TRUE(QFile::remove(copy) && QDir().mkdir(copy)); // makes every write to the working copy fail
    await(doc->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));

    dialogs->answers = {std::nullopt};
    EXPECT_THROW(await(context().suspend()), CanceledError); // the user cancels, to save the document elsewhere

    dialogs->answers = {true, true};
    dialogs->beforeAnswer = [&] {
        EXPECT_TRUE(dialogs->shown.back().startsWith(
            "Unable to keep changes|The latest changes to “a.pdf” could not be written to the disk: "));
        if (dialogs->answers.size() == 1)
            QDir().rmdir(copy); // simulates that the user has freed space
    };
    start();
    EXPECT_TRUE(dialogs->answers.empty());
    const auto restored = context().documents().selectedContextDoc().value();
    EXPECT_TRUE(restored->hasUnsavedChanges.value());
    EXPECT_EQ(restored->getPage(1)->rotation(), PageRotation::Clockwise90);
}

TEST_F(AppContextTest, editsSurviveAKilledProgram)
{
    if (isSecondProcess()) {
        start();
        const auto file = UserFile::create(makeShared<FileWrapper>(path("data/a.pdf"), StorageType::External));
        await(context().files().open(file));
        const auto doc = context().documents().selectedContextDoc().value();
        await(doc->onRendered());
        const auto isKept = [&, copy = "data/v2/Scratch/" + doc->sourceKey() + "/Document.pdf"] {
            const QByteArray content = read(copy);
            return content != read("data/a.pdf") && content.endsWith("%%EOF\n");
        };
        ASSERT_FALSE(isKept());
        await(doc->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise)));
        ASSERT_TRUE(waitUntil(isKept));
        ::kill(::getpid(), SIGKILL);
    }
    const auto engine = rudu::PDFDoc::create();
    engine->appendPage(engine->createPage({0, 0, 100, 200}));
    const auto source = engine->saveToBuffer();
    write("data/a.pdf", source);
    ASSERT_EQ(runAgain(), QProcess::CrashExit);

    start();
    ASSERT_EQ(context().documents().tabbedDocs().count(), 1);
    const auto doc = context().documents().selectedContextDoc().value();
    EXPECT_EQ(doc->sourcePath.value(), path("data/a.pdf"));
    EXPECT_TRUE(doc->hasUnsavedChanges.value());
    EXPECT_EQ(doc->getPage(1)->rotation(), PageRotation::Clockwise90);
    EXPECT_EQ(read("data/a.pdf"), source);
}

// QUILLMARK_SECONDS and QUILLMARK_MEGABYTES set a longer duration and a larger document.
TEST_F(AppContextTest, everyStrokeOlderThanTwoSecondsSurvivesAKill)
{
    using Clock = std::chrono::steady_clock;
    const auto number = [](const char* variable, int usual) {
        return qEnvironmentVariableIsSet(variable) ? qEnvironmentVariableIntValue(variable) : usual;
    };
    if (isSecondProcess()) {
        start();
        const auto file = UserFile::create(makeShared<FileWrapper>(path("data/a.pdf"), StorageType::External));
        await(context().files().open(file));
        const auto doc = context().documents().selectedContextDoc().value();
        await(doc->onRendered());
        std::vector<Clock::time_point> strokes;
        const auto isOld = [&](auto time) { return Clock::now() - time > std::chrono::seconds(2); };
        const auto end = Clock::now() + std::chrono::seconds(number("QUILLMARK_SECONDS", 3));
        while (Clock::now() < end || std::ranges::none_of(strokes, isOld)) {
            const auto stroke = std::make_shared<DataPath>();
            stroke->setPage(doc->getPage(1));
            stroke->setBounds({10, 10, 50, 50});
            stroke->setInkPaths(PathGeometry2D(u"M 10 10 L 50 50 L 20 40"));
            await(doc->addAnnotation(stroke));
            strokes.push_back(Clock::now());
            await(delay(std::chrono::milliseconds(100)));
        }
        write("data/strokes", QByteArray::number(qint64(std::ranges::count_if(strokes, isOld))));
        ::kill(::getpid(), SIGKILL);
    }
    const auto engine = rudu::PDFDoc::create();
    rudu::Page page = engine->createPage({0, 0, 100, 200});
    for (int i = 0; i < number("QUILLMARK_MEGABYTES", 1); ++i) {
        QByteArray noise(1'000'000, Qt::Uninitialized);
        QRandomGenerator(quint32(i)).fillRange(reinterpret_cast<quint32*>(noise.data()), noise.size() / 4);
        page.obj().put(("Noise" + QByteArray::number(i)).constData(), engine->createStream(noise));
    }
    engine->appendPage(page);
    write("data/a.pdf", engine->saveToBuffer());
    ASSERT_EQ(runAgain(), QProcess::CrashExit);

    const auto folders = QDir(path("data/v2/Scratch")).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    ASSERT_EQ(folders.size(), 1);
    start();
    const auto doc = context().documents().selectedContextDoc().value();
    const int expected = read("data/strokes").toInt();
    EXPECT_GT(expected, 0);
    EXPECT_GE(int(doc->getPage(1)->searchAnnotations(AnnotationSearchQuery()).size()), expected);
    qpdf::expectValid(read("data/v2/Scratch/" + folders.front() + "/Document.pdf"));
}

TEST_F(AppContextTest, newMinorVersionShowsNews)
{
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"2.3.0.0", "2.3.7.2", true}, {"2.3.7.2", "2.4.1.0", false}, {"2.4.1.0", "3.4.0.0", false}};
    for (const auto& [before, now, hasSeenNews] : cases) {
        QCoreApplication::setApplicationVersion(before);
        start().settings().hasSeenWhatsNew.set(true);
        QCoreApplication::setApplicationVersion(now);
        ISettings& settings = start().settings();
        EXPECT_EQ(settings.hasSeenWhatsNew.value(), hasSeenNews) << now;
        EXPECT_EQ(settings.versionLastUsed(), QVersionNumber::fromString(now));
    }
}

TEST_F(AppContextTest, theFileLogFollowsItsSetting)
{
    auto services = this->services();
    services.isFileLoggingEnabled = true;
    auto& isEnabled = start(std::move(services)).settings().isFileLogEnabled;
    EXPECT_TRUE(isEnabled.value());
    Logger::write(SeverityLevel::Information, "first");
    EXPECT_TRUE(waitUntil([&] { return read("data/Log.dat").contains("first"); }));

    isEnabled.set(false);
    EXPECT_TRUE(waitUntil([] { return !Logger::hasServices(); }));
    isEnabled.set(true);
    EXPECT_TRUE(waitUntil([] { return Logger::hasServices(); }));
    Logger::write(SeverityLevel::Information, "second");
    EXPECT_TRUE(waitUntil([&] { return read("data/Log.dat").contains("second"); }));
    EXPECT_TRUE(read("data/Log.dat").contains("first"));
}

TEST_F(AppContextTest, startsWithUnwritableLog)
{
    ASSERT_TRUE(QDir().mkpath(path("data/Log.dat")));
    auto services = this->services();
    services.isFileLoggingEnabled = true;
    EXPECT_NO_THROW(start(std::move(services)));
}

TEST_F(AppContextTest, cachesThumbnailsOfPages)
{
    IServiceFactory& program = start();
    const auto engine = rudu::PDFDoc::create();
    engine->appendPage(engine->createPage({0, 0, 100, 200}));
    write("data/open.pdf", engine->saveToBuffer());
    write("data/protected.pdf", qpdf::encrypted(engine->saveToBuffer(), "secret", "owner"));
    const auto file = [&](const QString& name) { return makeShared<FileWrapper>(path(name), StorageType::External); };

    const auto picture = await(program.createThumbnail(file("data/open.pdf"), 1, 50, 100));
    EXPECT_EQ(QImage::fromData(picture).size(), QSize(50, 100));
    EXPECT_EQ(await(program.createThumbnail(file("data/open.pdf"), 2, 50, 100)), QByteArray());
    EXPECT_THROW(await(program.createThumbnail(file("data/protected.pdf"), 1, 50, 100)), AccessDeniedError);

    EXPECT_EQ(await(program.cachedThumbnailRead("key", 3, 50, 100)), QByteArray());
    await(program.cachedThumbnailWrite(picture, "key", 3, 50, 100));
    EXPECT_EQ(await(program.cachedThumbnailRead("key", 3, 512, 512)), picture);
    EXPECT_EQ(read("data/v2/Scratch/key/3.jpg"), picture);
}
