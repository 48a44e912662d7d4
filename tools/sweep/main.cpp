// sweep FILE [PASSWORD …]: reads, edits and saves a document as Quillmark does, and checks the result with qpdf and
// Poppler. Prints "ok", "refused" (the file cannot be read), "locked" (no password is correct), or "failed" with the
// step and the reason.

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

// Cancels after ten seconds, because drawing some malformed pages never ends. That is no failure.
void drawFirstPage(const PDFDoc& document)
{
    constexpr std::chrono::seconds timeout(10);
    PDFDraw draw;
    std::mutex mutex;
    std::condition_variable changed;
    bool isDone = false;
    std::thread watchdog([&] {
        std::unique_lock lock(mutex);
        if (!changed.wait_for(lock, timeout, [&] { return isDone; }))
            draw.setCancel(true);
    });
    const auto finish = [&] {
        {
            const std::lock_guard lock(mutex);
            isDone = true;
        }
        changed.notify_one();
        watchdog.join();
    };
    try {
        draw.toPng(document.page(1), 800, 800);
    } catch (...) {
        finish();
        throw;
    }
    finish();
}

// Some files have fewer pages than their /Count. The engine corrects the page count when a missing page is accessed.
void settlePageCount(const PDFDoc& document)
{
    try {
        static_cast<void>(document.page(document.pageCount()));
    } catch (const ArgumentOutOfRangeError&) {
        // The page count is correct now.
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

// Adds an invisible stroke, so that the rendered pages must not change.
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
        throw Error(QStringLiteral("The stroke is missing on page %1.").arg(page));
}

// Result of another program. Has no text if the program takes too long.
struct Output {
    int exitCode = -1;
    QByteArray text;
};
Output run(const QString& program, const QStringList& arguments)
{
    constexpr int timeoutMs = 20'000;
    QProcess process;
    process.start(program, arguments);
    if (!process.waitForFinished(timeoutMs)) {
        process.kill();
        process.waitForFinished();
        return {};
    }
    return {process.exitCode(), process.readAllStandardOutput()};
}

// How other programs read a file.
struct Findings {
    int severity = 0; // worst problem that qpdf reports; 1: warning, 2: error
    QByteArray text;
    std::vector<QByteArray> images; // rendered images of the first three pages
};
Findings findingsIn(const QString& path, const QString& password)
{
    const QTemporaryDir folder;
    const QStringList key{"-upw", password, "-opw", password};
    const int code = run("qpdf", {"--check", "--password=" + password, path}).exitCode;
    Findings findings{code == 0 ? 0 : code == 3 ? 1 : 2, run("pdftotext", key + QStringList{path, "-"}).text, {}};
    run("pdftoppm", key + QStringList{"-r", "36", "-gray", "-l", "3", path, folder.filePath("page")});
    for (const QString& name : QDir(folder.path()).entryList(QDir::Files))
        findings.images.push_back(readFile(folder.filePath(name)).value());
    return findings;
}

void requireSame(const Findings& before, const Findings& after)
{
    if (after.severity > before.severity)
        throw Error(QStringLiteral("qpdf reports new problems."));
    if (before.severity > after.severity) // saving has repaired the file, so there may be more text
        return;
    if (after.text != before.text)
        throw Error(QStringLiteral("pdftotext returns different text."));
    if (after.images != before.images)
        throw Error(QStringLiteral("pdftoppm renders the pages differently."));
}

// A document with its working copy.
class Session {
public:
    Session(const QString& file, const QString& password) : _password(password)
    {
        replaceFile(copy, readFile(file).value());
        restart();
        if (document->wasRepaired()) {
            document->saveAs(copy);
            restart();
        }
    }

    // Saves the changes to the working copy, and opens that again.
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

// Saves a note, removes it, and saves again. The second file must not contain the text of the note any more.
void requireErased(const QString& file, const QString& password)
{
    const QString text = QStringLiteral("the note of the sweep");
    Session first(file, password);
    Annot note = first.document->createAnnot(AnnotType::Text, {10, 10, 30, 30});
    note.setContents(text);
    first.document->page(1).appendAnnot(note);
    const QString noted = first.save(QStringLiteral("noted.pdf"));
    Session second(noted, password);
    Page page = second.document->page(1);
    page.removeAnnot(int(page.annots().size()) - 1);
    second.restart();
    const QStringList options{"--password=" + password, "--decrypt", "--qdf", "--object-streams=disable"};
    const auto contains = [&](const QString& path) {
        return run("qpdf", options + QStringList{path, "-"}).text.contains(text.toLatin1());
    };
    if (!contains(noted) || contains(second.save(QStringLiteral("erased.pdf"))))
        throw Error(QStringLiteral("The file still contains the removed note."));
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
        std::fputs("Usage: sweep FILE [PASSWORD …]\n", stderr);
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
        Session session(path, password);
        const Findings before = findingsIn(path, password);
        const int last = session.document->pageCount();
        addStroke(*session.document, 1);
        session.restart();
        step = "working copy";
        requireSame(before, findingsIn(session.copy, password));
        step = "save";
        addStroke(*session.document, last);
        const QString saved = session.save(QStringLiteral("saved.pdf"));
        requireSame(before, findingsIn(saved, password));
        step = "reopen";
        const Session again(saved, password);
        requireStroke(*again.document, 1);
        requireStroke(*again.document, last);
        if (last != document->pageCount())
            throw Error(QStringLiteral("Pages are missing."));
        step = "erase";
        requireErased(path, password);
        return report("ok");
    } catch (const std::exception& error) {
        return report("failed", QString::fromLatin1(step) + QStringLiteral(": ") + QString::fromUtf8(error.what()));
    }
}
