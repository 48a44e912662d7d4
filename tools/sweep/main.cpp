// sweep FILE [PASSWORD …]: does with one document what the program does with every document, also over a restart, and
// lets other programs judge the files. Prints what came of it: "ok", "refused" (it cannot be read at all), "locked"
// (none of the passwords opens it), or "failed" with the step.

#include <engine/Field.h>
#include <engine/Library.h>
#include <engine/PDFDoc.h>
#include <engine/PDFDraw.h>
#include <engine/TextExtractor.h>

#include <algorithm>
#include <condition_variable>
#include <cstdio>
#include <framework/ReplaceFile.h>
#include <QDir>
#include <QProcess>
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

// Some trees promise more pages than they have. Reading one that is not there sets the count right.
void settlePageCount(const PDFDoc& document)
{
    try {
        static_cast<void>(document.page(document.pageCount()));
    } catch (const ArgumentOutOfRangeError&) {
        // Now it is right.
    }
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

// It leaves no trace on the page, so every picture has to stay as it was.
void addStroke(PDFDoc& document, int page)
{
    Annot ink = document.createAnnot(AnnotType::Ink, {5, 5, 45, 35});
    ink.setUniqueId(strokeId);
    ink.setInkStrokes(stroke);
    Obj form = document.createStream("10 10 m 20 30 l 40 30 l n");
    form.put("Type", Name{"XObject"});
    form.put("Subtype", Name{"Form"});
    form.put("BBox", ink.bounds());
    ink.setAppearance(form);
    document.page(page).appendAnnot(ink);
}

void requireStroke(const PDFDoc& document, int page)
{
    const std::vector<Annot> annots = document.page(page).annots();
    if (std::ranges::none_of(
            annots, [](const Annot& annot) { return annot.uniqueId() == strokeId && annot.inkStrokes() == stroke; }))
        throw Error(QStringLiteral("The stroke is gone from page %1.").arg(page));
}

// What another program says about a file. Nothing when it takes too long.
struct Answer {
    int exitCode = -1;
    QByteArray text;
};
Answer ask(const QString& program, const QStringList& arguments)
{
    constexpr int patienceMs = 20'000;
    QProcess process;
    process.start(program, arguments);
    if (!process.waitForFinished(patienceMs)) {
        process.kill();
        process.waitForFinished();
        return {};
    }
    return {process.exitCode(), process.readAllStandardOutput()};
}

// What other readers find in a file.
struct Findings {
    int faults = 0; // 1: such as they forgive; 2: worse
    QByteArray text;
    std::vector<QByteArray> pictures; // of the first pages
};
Findings findingsIn(const QString& path, const QString& password)
{
    const QTemporaryDir folder;
    const QStringList key{"-upw", password, "-opw", password};
    const int code = ask("qpdf", {"--check", "--password=" + password, path}).exitCode;
    Findings findings{code == 0 ? 0 : code == 3 ? 1 : 2, ask("pdftotext", key + QStringList{path, "-"}).text, {}};
    ask("pdftoppm", key + QStringList{"-r", "36", "-gray", "-l", "3", path, folder.filePath("page")});
    for (const QString& name : QDir(folder.path()).entryList(QDir::Files))
        findings.pictures.push_back(readFile(folder.filePath(name)).value());
    return findings;
}

void requireSame(const Findings& before, const Findings& after)
{
    if (after.faults > before.faults)
        throw Error(QStringLiteral("Others find the file damaged."));
    if (before.faults > after.faults) // they may find more than before
        return;
    if (after.text != before.text)
        throw Error(QStringLiteral("Others read another text."));
    if (after.pictures != before.pictures)
        throw Error(QStringLiteral("Others show other pages."));
}

// One document in its working copy, with a restart whenever somebody wants it.
class Desk {
public:
    Desk(const QString& file, const QString& password) : _password(password)
    {
        replaceFile(copy, readFile(file).value());
        restart();
        if (document->wasRepaired()) {
            document->saveAs(copy);
            restart();
        }
    }

    void restart()
    {
        if (document)
            document->saveChanges(copy);
        document = PDFDoc::open(copy);
        document->unlock(_password);
        settlePageCount(*document);
    }

    QString save(const QString& name) const
    {
        const QString path = _folder.filePath(name);
        replaceFile(path, document->saveToBuffer());
        return path;
    }

private:
    const QTemporaryDir _folder;
    const QString _password;

public:
    const QString copy = _folder.filePath(QStringLiteral("copy.pdf"));
    std::shared_ptr<PDFDoc> document;
};

// A note that was saved and then taken away can be read nowhere in the next file.
void requireErased(const QString& file, const QString& password)
{
    const QString text = QStringLiteral("the note of the sweep");
    Desk first(file, password);
    Annot note = first.document->createAnnot(AnnotType::Text, {10, 10, 30, 30});
    note.setContents(text);
    first.document->page(1).appendAnnot(note);
    const QString noted = first.save(QStringLiteral("noted.pdf"));
    Desk second(noted, password);
    Page page = second.document->page(1);
    page.removeAnnot(int(page.annots().size()) - 1);
    second.restart();
    const QStringList options{"--password=" + password, "--decrypt", "--qdf", "--object-streams=disable"};
    const auto contains = [&](const QString& path) {
        return ask("qpdf", options + QStringList{path, "-"}).text.contains(text.toLatin1());
    };
    if (!contains(noted) || contains(second.save(QStringLiteral("erased.pdf"))))
        throw Error(QStringLiteral("The note can still be read."));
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
    const QString path = QFile::decodeName(argv[1]);
    QString password;
    std::shared_ptr<PDFDoc> document;
    try {
        document = PDFDoc::open(path);
        for (int i = 2; i < argc && document->isLocked(); ++i)
            document->unlock(password = QString::fromUtf8(argv[i]));
        if (document->isLocked())
            return report("locked");
        if (document->pageCount() == 0)
            return report("refused", QStringLiteral("no pages"));
        settlePageCount(*document);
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
        step = "restart";
        Desk desk(path, password);
        const Findings before = findingsIn(path, password);
        const int last = desk.document->pageCount();
        addStroke(*desk.document, 1);
        desk.restart();
        step = "working copy";
        requireSame(before, findingsIn(desk.copy, password));
        step = "save";
        addStroke(*desk.document, last);
        const QString saved = desk.save(QStringLiteral("saved.pdf"));
        requireSame(before, findingsIn(saved, password));
        step = "reopen";
        const Desk again(saved, password);
        requireStroke(*again.document, 1);
        requireStroke(*again.document, last);
        if (last != document->pageCount())
            throw Error(QStringLiteral("Pages are gone."));
        step = "erase";
        requireErased(path, password);
        return report("ok");
    } catch (const std::exception& error) {
        return report("failed", QString::fromLatin1(step) + QStringLiteral(": ") + QString::fromUtf8(error.what()));
    }
}
