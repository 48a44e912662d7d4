// sweep FILE [PASSWORD …]: does with one document what the program does with every document, and prints what came of
// it: "ok", "refused" (it cannot be read at all), "locked" (none of the passwords opens it), or "failed" with the step.

#include <engine/Field.h>
#include <engine/Library.h>
#include <engine/PDFDoc.h>
#include <engine/PDFDraw.h>
#include <engine/TextExtractor.h>

#include <algorithm>
#include <condition_variable>
#include <cstdio>
#include <QFile>
#include <QTemporaryDir>
#include <thread>

using namespace rudu;

namespace {

// Some pages never end. Whoever looks at them goes on after a while, and so does the sweep.
void drawFirstPage(const PDFDoc& document)
{
    constexpr std::chrono::seconds patience(10);
    PDFDraw draw;
    std::mutex mutex;
    std::condition_variable changed;
    bool isDone = false;
    std::thread impatient([&] {
        std::unique_lock lock(mutex);
        if (!changed.wait_for(lock, patience, [&] { return isDone; }))
            draw.setCancel(true);
    });
    const auto finish = [&] {
        {
            const std::lock_guard lock(mutex);
            isDone = true;
        }
        changed.notify_one();
        impatient.join();
    };
    try {
        draw.toPng(document.page(1), 800, 800);
    } catch (...) {
        finish();
        throw;
    }
    finish();
}

void readOutline(const PDFDoc& document, const Bookmark& parent = {}, int depth = 0)
{
    constexpr int deepest = 20;
    if (depth > deepest)
        return;
    for (const Bookmark& bookmark : document.bookmarks(parent)) {
        static_cast<void>(bookmark.title());
        static_cast<void>(bookmark.action().destination().page().number());
        readOutline(document, bookmark, depth + 1);
    }
}

void readFields(const PDFDoc& document)
{
    for (const Field& field : document.fields()) {
        static_cast<void>(field.name());
        static_cast<void>(field.text());
        static_cast<void>(field.options());
        static_cast<void>(field.widget().defaultAppearance());
    }
}

void readAnnotations(const PDFDoc& document)
{
    for (int number = 1; number <= document.pageCount(); ++number)
        for (const Annot& annot : document.page(number).annots()) {
            static_cast<void>(annot.bounds());
            static_cast<void>(annot.contents());
            static_cast<void>(annot.modificationDate());
            static_cast<void>(annot.color());
            static_cast<void>(annot.inkStrokes());
            static_cast<void>(annot.appearance().isStream());
            static_cast<void>(annot.action().destination().isValid());
        }
}

const std::vector<std::vector<Point2D>> stroke = {{{10, 10}, {20, 30}, {40, 30}}};
const QString strokeId = QStringLiteral("the-stroke-of-the-sweep");

void addStroke(PDFDoc& document)
{
    Annot ink = document.createAnnot(AnnotType::Ink, {5, 5, 45, 35});
    ink.setUniqueId(strokeId);
    ink.setInkStrokes(stroke);
    Obj form = document.createStream("1 0 0 RG 2 w 10 10 m 20 30 l 40 30 l S");
    form.put("Type", Name{"XObject"});
    form.put("Subtype", Name{"Form"});
    form.put("BBox", ink.bounds());
    ink.setAppearance(form);
    document.page(1).appendAnnot(ink);
}

bool hasStroke(const PDFDoc& document)
{
    const std::vector<Annot> annots = document.page(1).annots();
    return std::ranges::any_of(
        annots, [](const Annot& annot) { return annot.uniqueId() == strokeId && annot.inkStrokes() == stroke; });
}

bool unlock(PDFDoc& document, int count, char** passwords)
{
    return !document.isLocked() || std::any_of(passwords, passwords + count, [&](const char* password) {
        return document.unlock(QString::fromUtf8(password));
    });
}

int report(const char* result, const QString& message = {})
{
    std::printf("%s\t%s\n", result, qUtf8Printable(message.simplified()));
    return 0;
}

} // namespace

int main(int argc, char** argv)
{
    if (argc < 2) {
        std::fputs("Which file?\n", stderr);
        return 2;
    }
    initialize();
    std::shared_ptr<PDFDoc> document;
    try {
        document = PDFDoc::open(QFile::decodeName(argv[1]));
        if (!unlock(*document, argc - 2, argv + 2))
            return report("locked");
        if (document->pageCount() == 0)
            return report("refused", QStringLiteral("no pages"));
    } catch (const std::exception& error) {
        return report("refused", QString::fromUtf8(error.what()));
    }

    const char* step = "draw";
    try {
        drawFirstPage(*document);
        step = "text";
        static_cast<void>(TextExtractor(document->page(1)).lines());
        step = "outline";
        readOutline(*document);
        step = "fields";
        readFields(*document);
        step = "annotations";
        readAnnotations(*document);
        step = "edit";
        addStroke(*document);
        step = "save";
        const QTemporaryDir folder;
        const QString copy = folder.filePath(QStringLiteral("copy.pdf"));
        document->saveAs(copy);
        step = "reopen";
        const auto again = PDFDoc::open(copy);
        unlock(*again, argc - 2, argv + 2);
        step = "compare";
        if (!hasStroke(*again))
            throw Error(QStringLiteral("The stroke is gone."));
        if (again->pageCount() != document->pageCount())
            throw Error(QStringLiteral("Pages are gone."));
        return report("ok");
    } catch (const std::exception& error) {
        return report("failed", QString::fromLatin1(step) + QStringLiteral(": ") + QString::fromUtf8(error.what()));
    }
}
