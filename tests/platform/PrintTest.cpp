#include <framework/Guard.h>
#include <gtest/gtest.h>
#include <platform/PrintManager.h>
#include <platform/PrintSheet.h>
#include <QApplication>
#include <QFile>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPainter>
#include <QTemporaryDir>
#include <support/Await.h>

namespace {

// Creates a print job with one page of 200 × 100 points. Its left half is red, the right one blue.
PrintJob wideDocument()
{
    PrintJob job;
    job.title = "Wide";
    job.pageCount = 1;
    job.pageSize = [](quint32) { return Dimensions(200, 100); };
    job.drawPage = [](const PrintPageRequest& request) {
        QImage picture(request.part.size(), QImage::Format_RGBA8888_Premultiplied);
        picture.fill(Qt::blue);
        QPainter(&picture).fillRect(
            QRect(0, 0, int(request.width) / 2, int(request.height)).translated(-request.part.topLeft()), Qt::red);
        return QByteArray(reinterpret_cast<const char*>(picture.constBits()), picture.sizeInBytes());
    };
    return job;
}

QImage sheetWith(const PrintSettings& settings)
{
    QImage sheet(400, 800, QImage::Format_RGB32); // two pixels per point
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    paintSheet(painter, sheet.size(), wideDocument(), 1, settings);
    return sheet;
}

// Keeps the print task that the dialog would show.
class AskingManager : public PrintManager {
public:
    using PrintManager::PrintManager;
    std::shared_ptr<IPrintTask> asked;

protected:
    Task<> ask(std::shared_ptr<IPrintTask> task) override
    {
        asked = std::move(task);
        return completedTask();
    }
};

struct FilePrint {
    QString suggestedName;
    Task<bool> isStarted;
};

// Prints to a file, as the user would.
FilePrint printToFile(AskingManager& manager, PrintJob job, const QString& path)
{
    await(manager.print(std::move(job)));
    const auto task = std::exchange(manager.asked, nullptr);
    PrintChoices choices;
    choices.paper = await(task->papersOf({})).sizes.front();
    const auto printing = task->print(choices);
    QFileDialog* chooser = nullptr;
    EXPECT_TRUE(waitUntil([&] { return (chooser = qobject_cast<QFileDialog*>(QApplication::activeModalWidget())); }));
    const auto suggested = QFileInfo(chooser->selectedFiles().value(0)).fileName();
    chooser->findChild<QLineEdit*>()->setText(path);
    static_cast<QDialog*>(chooser)->accept();
    return {suggested, printing};
}

} // namespace

TEST(Printing, pageIsRotatedScaledAndCenteredOnThePaper)
{
    PrintSettings settings;
    settings.layout =
        QPageLayout(QPageSize(QSizeF(200, 400), QPageSize::Point), QPageLayout::Portrait, QMarginsF(10, 10, 10, 10));
    const struct {
        bool isAutoRotated, isFitted;
        QPoint red, blue, white;
    } cases[] = {
        {true, true, {200, 600}, {200, 200}, {10, 400}}, // rotated, so that the left edge of the page is at the bottom
        {false, true, {100, 400}, {300, 400}, {200, 200}},
        {false, false, {100, 400}, {300, 400}, {200, 290}},
    };
    for (const auto& [isAutoRotated, isFitted, red, blue, white] : cases) {
        settings.isAutoRotated = isAutoRotated;
        settings.isFitted = isFitted;
        const auto sheet = sheetWith(settings);
        EXPECT_EQ(sheet.pixelColor(red), QColor(Qt::red));
        EXPECT_EQ(sheet.pixelColor(blue), QColor(Qt::blue));
        EXPECT_EQ(sheet.pixelColor(white), QColor(Qt::white));
    }
}

// A large plan must be printed with the usual resolution, although an image of the whole page would not fit into
// memory.
TEST(Printing, largePageIsDrawnInTilesWithoutGaps)
{
    constexpr int width = 20'000;
    const auto colorAt = [](int x) { return qRgb(x / 256, x % 256, 0); };
    PrintJob plan;
    plan.pageSize = [](quint32) { return Dimensions(width, 10); };
    plan.drawPage = [&](const PrintPageRequest& request) {
        EXPECT_LT(request.part.width(), 10'000);
        QImage piece(request.part.size(), QImage::Format_RGBA8888_Premultiplied);
        for (int x = 0; x < piece.width(); ++x)
            for (int y = 0; y < piece.height(); ++y)
                piece.setPixel(x, y, colorAt(request.part.x() + x));
        return QByteArray(reinterpret_cast<const char*>(piece.constBits()), piece.sizeInBytes());
    };
    PrintSettings settings;
    settings.layout = QPageLayout(QPageSize(QSizeF(10, width), QPageSize::Point), QPageLayout::Landscape, {});
    QImage sheet(width, 10, QImage::Format_RGB32);
    sheet.fill(Qt::white);
    {
        QPainter painter(&sheet);
        paintSheet(painter, sheet.size(), plan, 1, settings);
    }
    for (int x = 0; x < width; ++x)
        ASSERT_EQ(sheet.pixel(x, 5), colorAt(x)) << x;
}

TEST(Printing, printingToAFileCreatesACompletePdf)
{
    const QTemporaryDir folder;
    bool hasEnded = false;
    auto job = wideDocument();
    job.name = "Notes: 1/2.pdf";
    job.completed = [&] { hasEnded = true; };
    AskingManager manager;
    const auto printing = printToFile(manager, std::move(job), folder.filePath("Notes"));
    EXPECT_EQ(printing.suggestedName, "Notes_ 1_2, printed.pdf");
    EXPECT_TRUE(await(printing.isStarted));
    ASSERT_TRUE(waitUntil([&] { return hasEnded; }));
    QFile file(folder.filePath("Notes.pdf"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const auto content = file.readAll();
    EXPECT_TRUE(content.startsWith("%PDF-") && content.trimmed().endsWith("%%EOF"));
}

// The file dialog only checks whether the file exists under the typed name, without the extension.
TEST(Printing, addedExtensionDoesNotReplaceAnExistingFile)
{
    const QTemporaryDir folder;
    QFile other(folder.filePath("Notes.pdf"));
    ASSERT_TRUE(other.open(QIODevice::ReadWrite) && other.write("Mine") == 4 && other.flush());
    bool hasEnded = false;
    auto job = wideDocument();
    job.completed = [&] { hasEnded = true; };
    AskingManager manager;
    printToFile(manager, std::move(job), folder.filePath("Notes"));
    ASSERT_TRUE(waitUntil([&] { return hasEnded; }));
    EXPECT_EQ(QFileInfo(folder.filePath("Notes.pdf")).size(), 4);
    EXPECT_TRUE(QFile::exists(folder.filePath("Notes (2).pdf")));
}

TEST(Printing, openDocumentIsNotOverwritten)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("Notes.pdf");
    AskingManager manager([&](const QString& chosen) { return chosen == path; });
    const auto printing = printToFile(manager, wideDocument(), path);
    QMessageBox* box = nullptr;
    ASSERT_TRUE(waitUntil([&] { return (box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())); }));
    EXPECT_TRUE(box->informativeText().contains(path));
    box->reject();
    EXPECT_FALSE(await(printing.isStarted)); // the user can choose another name
    EXPECT_FALSE(QFile::exists(path));
}

TEST(Printing, failedPrintShowsTheReasonAndLeavesNoFile)
{
    const QTemporaryDir folder;
    bool hasEnded = false;
    auto job = wideDocument();
    job.drawPage = [](const PrintPageRequest&) -> QByteArray { throw FormatError("Damaged."); };
    job.completed = [&] { hasEnded = true; };
    AskingManager manager;
    printToFile(manager, std::move(job), folder.filePath("Notes"));
    QMessageBox* box = nullptr;
    ASSERT_TRUE(waitUntil([&] { return (box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())); }));
    EXPECT_TRUE(box->informativeText().contains("Damaged."));
    EXPECT_TRUE(hasEnded);
    EXPECT_TRUE(QDir(folder.path()).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
    box->reject();
    EXPECT_TRUE(waitUntil([] { return !QApplication::activeModalWidget(); }));
}
