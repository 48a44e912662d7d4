#include <engine/ElementBuilder.h>
#include <engine/ElementReader.h>
#include <engine/ElementWriter.h>
#include <engine/Field.h>
#include <engine/PDFDoc.h>
#include <engine/PDFDraw.h>
#include <engine/TextExtractor.h>
#include <framework/ReplaceFile.h>
#include <QBuffer>
#include <QCryptographicHash>
#include <QImage>
#include <support/OrdinaryUser.h>
#include <support/Poppler.h>
#include <support/Qpdf.h>
#include <support/Samples.h>
#include <support/Widgets.h>
#include <sys/stat.h>
#include <thread>

using namespace rudu;

namespace {

std::shared_ptr<PDFDoc> newDocument(int pageCount)
{
    auto document = PDFDoc::create();
    for (int i = 1; i <= pageCount; ++i)
        document->appendPage(document->createPage({0, 0, 100.0 * i, 100}));
    return document;
}

// Returns the original page numbers in the current order of the pages. The original number of a page is its width
// divided by 100.
std::vector<int> order(const PDFDoc& document)
{
    std::vector<int> widths;
    for (int i = 1; i <= document.pageCount(); ++i)
        widths.push_back(int(document.page(i).mediaBox().width()) / 100);
    return widths;
}

Annot addNote(PDFDoc& document, int page, const QString& text)
{
    Annot note = document.createAnnot(AnnotType::Text, {10, 10, 30, 30});
    note.setContents(text);
    document.page(page).appendAnnot(note);
    return note;
}

std::vector<QString> notes(const Page& page)
{
    std::vector<QString> texts;
    for (const Annot& annot : page.annots())
        texts.push_back(annot.contents());
    return texts;
}

} // namespace

TEST(PDFDoc, pagesAndDocumentInformationAreSaved)
{
    const auto document = newDocument(2);
    document->setInfo("Title", QStringLiteral("Größe \U0001F600"));
    document->setInfo("CreationDate", QDateTime({2024, 2, 29}, {23, 5, 7}, Qt::OffsetFromUTC, -19800));
    const QByteArray file = document->saveToBuffer();

    qpdf::expectValid(file);
    const auto again = PDFDoc::open(file);
    EXPECT_EQ(order(*again), (std::vector{1, 2}));
    EXPECT_EQ(again->info().find("Title").asText(), QStringLiteral("Größe \U0001F600"));
    EXPECT_EQ(again->info().find("CreationDate").asBytes(), "D:20240229230507-05'30'");
    EXPECT_EQ(again->info().find("CreationDate").asDate(), QDateTime({2024, 3, 1}, {4, 35, 7}, Qt::UTC));
    EXPECT_FALSE(again->info().find("Author").asText());
}

TEST(PDFDoc, removedAnnotationsCanBeRestoredAfterSaving)
{
    const QTemporaryDir folder;
    const auto made = newDocument(2);
    for (const char* text : {"a", "b", "c", "d"})
        addNote(*made, 1, QString::fromLatin1(text));
    const QString path = folder.filePath("notes.pdf");
    made->saveAs(path);

    const auto document = PDFDoc::open(path);
    Page page = document->page(1);
    const Annot b = page.annot(1);
    const Annot d = page.annot(3);
    page.removeAnnot(3);
    page.removeAnnot(1);
    document->saveAs(path);
    document->saveAs(path, Compaction::On);
    document->saveAs(folder.filePath("other.pdf"));
    EXPECT_EQ(notes(PDFDoc::open(folder.filePath("other.pdf"))->page(1)), (std::vector<QString>{"a", "c"}));

    page.insertAnnot(1, b);
    page.insertAnnot(3, d);
    EXPECT_EQ(page.annot(1), b);
    EXPECT_TRUE(document->isModified());
    document->saveAs(folder.filePath("other.pdf"));
    EXPECT_FALSE(document->isModified());

    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    EXPECT_EQ(notes(PDFDoc::open(folder.filePath("other.pdf"))->page(1)), (std::vector<QString>{"a", "b", "c", "d"}));
    EXPECT_EQ(notes(PDFDoc::open(folder.filePath("notes.pdf"))->page(1)), (std::vector<QString>{"a", "c"}));
}

QByteArray contentOf(const QString& path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    return file.readAll();
}

// Writes a PDF file of 200 kB, and encrypts it if the password is not empty.
void writeLargeFile(const QString& path, const QString& password)
{
    const auto made = newDocument(3);
    QByteArray noise(200000, '\0');
    std::ranges::generate(noise, [seed = 1u]() mutable { return char((seed = seed * 1664525 + 1013904223) >> 24); });
    made->catalog().put("Noise", made->createStream(noise));
    addNote(*made, 1, "first");
    const QByteArray content = made->saveToBuffer();
    replaceFile(path, password.isEmpty() ? content : qpdf::encrypted(content, password, password));
}

// File on a disk that is unplugged. It stays unreadable, even after the disk is mounted again.
class LostFile : public QFile {
public:
    using QFile::QFile;
    std::optional<qint64> answer; // result of `readData` after the disk was unplugged

protected:
    qint64 readData(char* data, qint64 size) override { return answer ? *answer : QFile::readData(data, size); }
};

TEST(PDFDoc, nothingIsLostWhileTheDiskIsUnplugged)
{
    const std::pair<bool, qint64> cases[] = {{false, -1}, {true, -1}, {false, 0}};
    for (const auto& [isEditedBefore, answer] : cases) {
        const QTemporaryDir folder;
        const QString opened = folder.filePath("opened.pdf");
        writeLargeFile(opened, {});
        const auto made = PDFDoc::open(opened);
        made->page(3).obj().put("Contents", made->catalog().find("Noise"));
        made->saveAs(opened);
        const auto file = std::make_shared<LostFile>(opened);
        ASSERT_TRUE(file->open(QIODevice::ReadOnly | QIODevice::Unbuffered));
        const auto document = PDFDoc::open(file);
        if (isEditedBefore) {
            addNote(*document, 1, "second");
            document->saveChanges(opened);
        }
        const QString path = folder.filePath("copy.pdf");
        QFile::rename(opened, path);
        document->setWorkingCopyPath(path);

        file->answer = answer;
        QFile::rename(path, path + ".away");
        EXPECT_THROW(PDFDraw().toPng(document->page(3), 30, 10), StorageError);
        EXPECT_THROW(ElementReader(document->page(3)), StorageError);
        EXPECT_THROW(document->saveToBuffer(), StorageError);
        replaceFile(path, newDocument(1)->saveToBuffer()); // another file with the same name
        EXPECT_THROW(document->saveToBuffer(), StorageError);
        QFile::remove(path);
        QFile::copy(path + ".away", path);
        addNote(*document, 1, "last");
        document->saveChanges(path);
        const auto again = PDFDoc::open(path);
        EXPECT_EQ(notes(again->page(1)).size(), isEditedBefore ? 3u : 2u);
        EXPECT_EQ(again->catalog().find("Noise").streamData().size(), 200000);
    }
}

TEST(PDFDoc, onlyChangesAreAppendedToAWorkingCopy)
{
    for (const QString password : {"", "secret"}) {
        const QTemporaryDir folder;
        const QString path = folder.filePath("copy.pdf");
        writeLargeFile(path, password);
        const qint64 openedSize = QFileInfo(path).size();
        const auto document = PDFDoc::open(path);
        ASSERT_TRUE(document->unlock(password));
        const auto saved = [&] {
            document->saveChanges(path);
            qpdf::expectValid(contentOf(path), password);
            auto again = PDFDoc::open(path);
            EXPECT_TRUE(again->unlock(password));
            EXPECT_FALSE(again->wasRepaired());
            return again;
        };
        const Annot first = document->page(1).annot(0);
        for (int stroke = 0; stroke < 60; ++stroke) {
            addNote(*document, 1, "second");
            document->saveChanges(path);
        }
        EXPECT_EQ(notes(saved()->page(1)).size(), 61u);
        EXPECT_LT(QFileInfo(path).size(), openedSize + 61 * 4000);
        document->page(1).removeAnnot(0);
        document->page(1).obj().put("Empty", document->createStream({}));
        document->setInfo("Title", QStringLiteral("Größe"));
        document->removePage(2);
        EXPECT_EQ(notes(saved()->page(1)).size(), 60u);
        EXPECT_EQ(order(*saved()), (std::vector{1, 3}));
        EXPECT_EQ(saved()->info().find("Title").asText(), QStringLiteral("Größe"));

        // Saving the whole document to the same path drops deleted objects from the file. Undo must still be able to
        // restore them.
        document->saveAs(path);
        document->page(1).insertAnnot(0, first);
        EXPECT_EQ(notes(saved()->page(1)).front(), "first");
        EXPECT_TRUE(document->isModified());
    }
}

TEST(PDFDoc, changesInNestedValuesAreAppendedToAWorkingCopy)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("copy.pdf");
    const auto made = newDocument(1);
    Obj drawing = made->catalog().put("Drawing", made->createStream("one"));
    drawing.put("Matrix", std::vector{1.0, 2.0}).append(NewDict()).put("Key", Name{"A"});
    drawing.put("Page", made->page(1).obj());
    made->saveAs(path);
    const auto document = PDFDoc::open(path);
    drawing = document->catalog().find("Drawing");
    drawing.setStreamData("one");
    document->saveChanges(path);

    const std::pair<void (*)(Obj), QByteArray> changes[] = {
        {[](Obj drawing) { drawing.find("Matrix").at(2).put("Key", Name{"B"}); }, "/Matrix [ 1 2 << /Key /B >> ]"},
        {[](Obj drawing) { drawing.find("Matrix").insert(1, 3); }, "/Matrix [ 1 3 2 << /Key /B >> ]"},
        {[](Obj drawing) { drawing.find("Matrix").eraseAt(0); }, "/Matrix [ 3 2 << /Key /B >> ]"},
        {[](Obj drawing) { drawing.put("Page", drawing.document()->catalog()); }, "/Page 1 0 R"},
        {[](Obj drawing) { drawing.setStreamData("two"); }, "two"},
    };
    for (const auto& [change, expected] : changes) {
        change(drawing);
        document->saveChanges(path);
        const QByteArray number = QByteArray::number(drawing.number());
        const QByteArray saved = contentOf(path);
        const QByteArray written = qpdf::run(saved, {"--show-object=" + number}, false)
            + qpdf::run(saved, {"--show-object=" + number, "--filtered-stream-data"}, false);
        EXPECT_TRUE(written.contains(expected)) << written.toStdString();
    }
    const qint64 size = QFileInfo(path).size();
    drawing.put("Page", document->catalog()); // sets the same value again
    document->saveChanges(path);
    EXPECT_EQ(QFileInfo(path).size(), size);
}

// Incremental updates must be compressed. This one contains an image and an appearance stream of 300 kB each.
TEST(PDFDoc, appendedStreamsAreCompressed)
{
    QImage picture(300, 300, QImage::Format_ARGB32);
    picture.fill(0x80FF0000);
    QBuffer png;
    png.open(QIODevice::WriteOnly);
    picture.save(&png, "PNG");
    for (const QString password : {"", "secret"}) {
        const QTemporaryDir folder;
        const QString path = folder.filePath("copy.pdf");
        writeLargeFile(path, password);
        const QByteArray opened = contentOf(path);
        const auto document = PDFDoc::open(path);
        ASSERT_TRUE(document->unlock(password));
        Element element = ElementBuilder(*document).createImage(png.data());
        element.state.transform = Matrix2D::createScale(50, 50);
        ElementWriter writer(*document);
        writer.write(element);
        Page page = document->page(1);
        writer.finishOn(page);
        const QByteArray drawing = QByteArray("0 0 m 9 9 l S\n").repeated(20000);
        page.obj().put("Drawing", document->createStream("old")).setStreamData(drawing);
        const QByteArray saved = document->saveToBuffer();
        qpdf::expectValid(saved, password);
        EXPECT_TRUE(saved.startsWith(opened));
        EXPECT_LT(saved.size(), opened.size() + 10'000);
        const auto again = PDFDoc::open(saved);
        ASSERT_TRUE(again->unlock(password));
        EXPECT_EQ(again->page(1).obj().find("Drawing").streamData(), drawing);
    }
}

// While a page is read, some of its entries are hidden from MuPDF. These changes must not be saved into a signed file.
TEST(PDFDoc, readingAPageDoesNotCountAsAChange)
{
    const auto made = newDocument(2);
    made->page(1).appendAnnot(made->createAnnot(AnnotType::Link, {10, 10, 30, 30}));
    const QByteArray file = made->saveToBuffer();
    const auto document = PDFDoc::open(file);
    const TextExtractor look(document->page(1));
    addNote(*document, 2, "new");
    const QByteArray saved = document->saveToBuffer();
    ASSERT_TRUE(saved.startsWith(file));
    EXPECT_EQ(saved.sliced(file.size()).count("/MediaBox"), 1);
}

// An incremental update keeps the bytes of the user's file. But content that the user has deleted must not remain in
// the file.
TEST(PDFDoc, savingAppendsAnUpdateUnlessContentWasReplaced)
{
    const auto made = newDocument(2);
    for (const char* text : {"secret", ""})
        addNote(*made, 1, text);
    Obj field = made->createAnnot(AnnotType::Widget, {50, 10, 70, 30}).obj();
    field.put("FT", Name{"Tx"});
    field.put("T", QStringLiteral("name"));
    made->page(1).appendAnnot(Annot(field));
    Obj form = made->catalog().put("AcroForm", NewDict());
    form.put("Fields", NewArray()).append(field);
    form.put("XFA", made->createStream("<xdp/>"));
    const QByteArray plain = made->saveToBuffer();
    struct Case {
        const char* name;
        void (*edit)(PDFDoc& document);
        bool isIncremental, isSecretLeft;
    };
    const std::vector<Case> cases{
        {"note added", [](PDFDoc& document) { addNote(document, 1, "third"); }, true, true},
        {"note with a first text", [](PDFDoc& document) { document.page(1).annot(1).setContents("first"); }, true,
            true},
        {"field filled in", [](PDFDoc& document) { document.fields().front().setText("Jane"); }, true, true},
        {"title", [](PDFDoc& document) { document.setInfo("Title", QStringLiteral("Title")); }, true, true},
        {"note removed", [](PDFDoc& document) { document.page(1).removeAnnot(0); }, false, false},
        {"note with another text", [](PDFDoc& document) { document.page(1).annot(0).setContents("other"); }, false,
            false},
        {"page moved", [](PDFDoc& document) { document.reorderPages(1, {2, 1}); }, false, true},
        {"page removed", [](PDFDoc& document) { document.removePage(1); }, false, false},
    };
    for (const QByteArray& file : {plain, qpdf::run(plain, {"--object-streams=generate"}, true)})
        for (const Case& c : cases)
            for (const bool isRestarted : {false, true}) {
                SCOPED_TRACE(testing::Message() << c.name << (isRestarted ? ", restarted" : ""));
                const QTemporaryDir folder;
                const QString copy = folder.filePath("copy.pdf");
                replaceFile(copy, file);
                auto document = PDFDoc::open(copy);
                c.edit(*document);
                addNote(*document, document->pageCount(), "undone");
                if (isRestarted) {
                    document->saveChanges(copy);
                    document = PDFDoc::open(copy);
                }
                Page last = document->page(document->pageCount());
                last.removeAnnot(int(last.annots().size()) - 1);

                const QByteArray saved = document->saveToBuffer();
                qpdf::expectValid(saved);
                EXPECT_EQ(saved.startsWith(file), c.isIncremental);
                EXPECT_EQ(order(*PDFDoc::open(saved)), order(*document));
                EXPECT_EQ(notes(PDFDoc::open(saved)->page(1)), notes(document->page(1)));
                const QByteArray readable = qpdf::run(saved, {"--qdf", "--object-streams=disable"}, true);
                EXPECT_EQ(readable.contains("(secret)"), c.isSecretLeft);
                EXPECT_FALSE(readable.contains("(undone)"));
            }
}

// Bookmarks, the structure tree and the form also refer to deleted pages and to their annotations.
TEST(PDFDoc, removedContentIsNotSavedEvenIfItIsReferenced)
{
    const auto made = newDocument(3);
    Obj names = made->catalog().put("Names", NewArray());
    for (int page = 1; page <= 3; ++page) {
        made->page(page).obj().put("Contents", made->createStream("% page " + QByteArray::number(page)));
        const Annot note = addNote(*made, page, QStringLiteral("note %1").arg(page));
        Obj field = page == 2 ? made->createStream({}) : made->createObject(NewDict());
        field.put("V", QStringLiteral("value %1").arg(page));
        Annot widget = made->createAnnot(AnnotType::Widget, {50, 10, 70, 30});
        field.put("Kids", NewArray()).append(widget.obj());
        widget.obj().put("Parent", field);
        made->page(page).appendAnnot(widget);
        for (const Obj& named : {made->page(page).obj(), note.obj(), field})
            names.append(named);
    }
    made->catalog().put("AcroForm", NewDict()).put("XFA", made->createStream("<answer>value 2</answer>"));
    const QTemporaryDir folder;
    const QString copy = folder.filePath("copy.pdf");
    made->saveAs(copy);
    for (const bool isRestarted : {false, true}) {
        auto document = PDFDoc::open(copy);
        const Page second = document->page(2);
        const Annot third = document->page(3).annot(0);
        document->removePage(2);
        document->page(2).removeAnnot(0);
        const QString other = folder.filePath("other.pdf");
        document->saveChanges(other);
        if (isRestarted)
            document = PDFDoc::open(other);
        const auto expectLeft = [&](const std::vector<QByteArray>& texts) {
            const QByteArray saved = document->saveToBuffer();
            qpdf::expectValid(saved);
            const QByteArray readable = qpdf::run(saved, {"--qdf", "--object-streams=disable"}, true);
            for (const QByteArray text :
                {"% page 1", "note 1", "value 1", "% page 2", "note 2", "value 2", "% page 3", "note 3", "value 3"})
                EXPECT_EQ(readable.contains(text), std::ranges::count(texts, text) > 0) << text.toStdString();
        };
        expectLeft({"% page 1", "note 1", "value 1", "% page 3", "value 3"});
        if (isRestarted)
            continue;
        document->insertPage(2, second);
        document->page(3).insertAnnot(0, third);
        EXPECT_EQ(document->catalog().find("Names").at(3), second.obj());
        EXPECT_EQ(document->catalog().find("Names").size(), 9);
        expectLeft({"% page 1", "note 1", "value 1", "% page 2", "note 2", "value 2", "% page 3", "note 3", "value 3"});
    }
}

// The /Annots array of the removed page also contains objects that are no annotations. One of them is a font that
// another page uses. It has a /Subtype, like an annotation.
TEST(PDFDoc, removingAPageRemovesOnlyRealAnnotations)
{
    const auto made = newDocument(2);
    Obj font = made->createObject(NewDict());
    font.put("Type", Name{"Font"});
    font.put("Subtype", Name{"Type1"});
    font.put("BaseFont", Name{"Helvetica"});
    Obj second = made->page(2).obj();
    second.put("Contents", made->createStream("BT /F 9 Tf 9 9 Td (Page two) Tj ET"));
    second.put("Resources", NewDict()).put("Font", NewDict()).put("F", font);
    Obj list = made->page(1).obj().put("Annots", NewArray());
    for (const Obj& other : {made->catalog().find("Pages"), second.find("Contents"), font})
        list.append(other);
    const auto document = PDFDoc::open(made->saveToBuffer());
    document->removePage(1);
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    EXPECT_EQ(poppler::text(saved), "Page two");
    EXPECT_TRUE(PDFDoc::open(saved)->page(1).obj().find("Resources").find("Font").find("F"));
}

// An object from an object stream must keep its generation number when it is deleted. Otherwise, references no longer
// find the object, and some viewers treat the whole file as damaged.
TEST(PDFDoc, objectRemovedFromAnObjectStreamKeepsItsGeneration)
{
    const QTemporaryDir folder;
    const QString copy = folder.filePath("copy.pdf");
    const QByteArray file = qpdf::run(newDocument(3)->saveToBuffer(), {"--object-streams=generate"}, true);
    replaceFile(copy, file);
    const auto document = PDFDoc::open(copy);
    const QByteArray number = QByteArray::number(document->page(3).obj().number());
    document->removePage(3);
    document->saveChanges(copy);
    EXPECT_TRUE(contentOf(copy).mid(file.size()).contains("\n" + number + " 0 obj\nnull\n"));
}

// The structure tree contains headings, and refers to the marked content of each page. One paragraph continues from
// page 2 to page 3.
TEST(PDFDoc, structureTreeOmitsRemovedPages)
{
    const QTemporaryDir folder;
    const QString copy = folder.filePath("copy.pdf");
    const auto expectStructureTree = [](const PDFDoc& document, int count, bool hasSecondPage) {
        const QByteArray saved = document.saveToBuffer();
        qpdf::expectValid(saved);
        const QByteArray readable = qpdf::run(saved, {"--qdf", "--object-streams=disable"}, true);
        EXPECT_EQ(readable.count("/MCR"), count);
        for (const char* text : {"(heading 1)", "(text 1)", "(text 2 and 3)", "(heading 3)", "(whole document)"})
            EXPECT_TRUE(readable.contains(text)) << text;
        for (const char* text : {"(heading 2)", "(figure 2)"})
            EXPECT_EQ(readable.contains(text), hasSecondPage) << text;
    };
    const auto document = PDFDoc::open(sample("tagged.pdf"));
    const Page second = document->page(2);
    document->removePage(2);
    document->saveChanges(copy);
    expectStructureTree(*document, 2, false);
    expectStructureTree(*PDFDoc::open(copy), 2, false);
    document->insertPage(2, second);
    expectStructureTree(*document, 3, true);
}

TEST(PDFDoc, incompleteUpdateIsTruncated)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("copy.pdf");
    writeLargeFile(path, {});
    const auto document = PDFDoc::open(path);
    std::vector<QByteArray> states;
    for (const char* text : {"second", "third"}) {
        addNote(*document, 1, text);
        document->saveChanges(path);
        states.push_back(contentOf(path));
    }
    const auto lastSize = states[1].size() - states[0].size();
    for (const qint64 written : {qint64(1), qint64(40), qint64(70), lastSize / 2, lastSize - 1, lastSize}) {
        for (const bool isLengthKept : {false, true}) {
            QByteArray incompleteBytes = states[1].left(states[0].size() + written);
            if (isLengthKept)
                incompleteBytes += QByteArray(states[1].size() - incompleteBytes.size(), '\0');
            replaceFile(path, incompleteBytes);
            PDFDoc::truncateIncompleteUpdate(path);
            EXPECT_EQ(contentOf(path), states[written == lastSize]) << written;
        }
    }
}

// An image in the working copy may contain the same bytes as the markers between appended updates.
TEST(PDFDoc, markersInStreamsDoNotTruncateAWorkingCopy)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("copy.pdf");
    writeLargeFile(path, {});
    const auto document = PDFDoc::open(path);
    const auto nothing = QCryptographicHash::hash({}, QCryptographicHash::Sha1).toHex();
    QByteArray picture = "\n%changes 000000000000 " + nothing + '\n';
    for (int byte = 0x90; byte <= 0xFF; ++byte)
        picture += char(byte);
    document->catalog().put("Picture", document->createStream(picture));
    document->saveChanges(path);
    const QByteArray saved = contentOf(path);
    ASSERT_EQ(saved.count(nothing), 2) << "the one before the first section is real";
    for (const char* const incompleteBytes : {"", "\n%changes"}) { // the next section is missing or truncated
        replaceFile(path, saved + incompleteBytes);
        PDFDoc::truncateIncompleteUpdate(path);
        EXPECT_EQ(contentOf(path), saved) << incompleteBytes;
    }
}

// Encrypted working copy that an early version of this program wrote. The generation numbers of a page and of the
// document information differ from those in the references to them.
TEST(PDFDoc, wrongGenerationsInAnOldWorkingCopyAreCorrected)
{
    const auto document = PDFDoc::open(sample("early-working-copy.pdf"));
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    EXPECT_EQ(poppler::text(saved), "Modern file Modern file");
    const QByteArray information = qpdf::run(saved, {"--show-object=7"}, false);
    EXPECT_TRUE(information.contains("/Title (Early)")) << information.toStdString();
    EXPECT_EQ(notes(PDFDoc::open(saved)->page(2)), std::vector<QString>{"early"});
}

// Hybrid-reference file: the second page and the font are only in the cross-reference stream, and are free in the
// table.
TEST(PDFDoc, hiddenObjectsOfAHybridReferenceFileAreKept)
{
    const auto document = PDFDoc::open(sample("hidden-objects.pdf"));
    document->reorderPages(1, {2, 1});
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    EXPECT_EQ(poppler::text(saved), "Second page First page again");
}

TEST(PDFDoc, pageLabelsStayWithTheirPages)
{
    const auto document = newDocument(4);
    Obj labels = document->catalog().put("PageLabels", NewDict()).put("Nums", NewArray());
    for (const auto& [index, style, start] :
        {std::tuple(0, "r", 1), {2, "D", 1}, {3, "D", 2}}) { // results in the labels i, ii, 1, 2
        labels.append(index);
        Obj range = labels.append(NewDict());
        range.put("S", Name{style});
        range.put("St", start);
    }
    const auto expectLabels = [&](const QByteArray& expected) {
        const auto again = PDFDoc::open(document->saveToBuffer());
        const Obj pairs = again->catalog().find("PageLabels").find("Nums");
        QByteArray present;
        for (int i = 0; i < pairs.size(); i += 2)
            present += QByteArray::number(pairs.at(i).asInt().value()) + *pairs.at(i + 1).find("S").asName()
                + (pairs.at(i + 1).find("St").asInt().value_or(1) > 1 ? "+ " : " ");
        EXPECT_EQ(present, expected);
    };
    const std::pair<std::vector<int>, QByteArray> moves[] = {
        {{2, 1, 4, 3}, "0r 2D 3D+ "}, // i, ii, 1, 2, because each page stays in its range
        {{3, 4, 1, 2}, "0D 2r "}, // 1, 2, i, ii
        {{1, 3, 2, 4}, "0D 1r 2D+ 3r+ "}, // 1, i, 2, ii
        {{2, 4, 1, 3}, "0r 2D "}, // i, ii, 1, 2
    };
    for (const auto& [order, expected] : moves) {
        document->reorderPages(1, order);
        expectLabels(expected);
    }
    document->removePage(1);
    expectLabels("0r 1D ");
    document->insertPage(2, document->createPage({0, 0, 500, 100}));
    expectLabels("0r 2D ");
    document->removePage(1);
    document->removePage(1);
    expectLabels("0D ");
}

// After the first move, the labels 1 and 2 are consecutive, so that both pages seem to be in the same range.
TEST(PDFDoc, movingAPageBackRestoresPageLabels)
{
    const auto document = newDocument(3);
    Obj labels = document->catalog().put("PageLabels", NewDict()).put("Nums", NewArray());
    for (const int firstIndex : {0, 2}) { // results in the labels 1, 2, 1
        labels.append(firstIndex);
        labels.append(NewDict()).put("S", Name{"D"});
    }
    document->reorderPages(2, {3, 2});
    document->reorderPages(2, {3, 2});
    const Obj restored = document->catalog().find("PageLabels").find("Nums");
    ASSERT_EQ(restored.size(), 4);
    EXPECT_EQ(restored.at(2).asInt(), 2);
}

// The user has opened a rescued working copy in another program, which has appended an incremental update.
TEST(PDFDoc, updateByAnotherProgramIsKeptInAWorkingCopy)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("copy.pdf");
    newDocument(1)->saveAs(path);
    const auto document = PDFDoc::open(path);
    addNote(*document, 1, "ours");
    document->saveChanges(path);
    const QByteArray copy = contentOf(path);
    const qsizetype start = copy.lastIndexOf("trailer\n<<");
    QByteArray trailer = copy.mid(start, copy.lastIndexOf("startxref") - start);
    const qsizetype previous = trailer.indexOf("/Prev ") + 6;
    trailer.replace(previous, trailer.indexOf('/', previous) - previous,
        copy.mid(copy.lastIndexOf("startxref") + 10).split('\n').front());

    const qsizetype mark = trailer.indexOf("/QuillmarkChanges");
    ASSERT_GT(mark, 0);
    const QByteArray own = trailer.mid(mark, trailer.indexOf(']', mark) + 1 - mark);
    for (const bool isMarkCopied : {true, false}) {
        QByteArray other = copy + "1 0 obj\n<</Type/Catalog/Pages 2 0 R/Lang(theirs)>>\nendobj\n";
        const QByteArray xref = QByteArray::number(other.size());
        other += "xref\n1 1\n" + QByteArray::number(copy.size()).rightJustified(10, '0') + " 00000 n \n";
        other += isMarkCopied ? trailer : QByteArray(trailer).replace(own, "");
        other += "startxref\n" + xref + "\n%%EOF\n";
        const auto opened = PDFDoc::open(other);
        EXPECT_FALSE(opened->wasRepaired());
        addNote(*opened, 1, "later");
        const QByteArray saved = opened->saveToBuffer();
        qpdf::expectValid(saved);
        const auto again = PDFDoc::open(saved);
        EXPECT_EQ(notes(again->page(1)), (std::vector<QString>{"ours", "later"}));
        EXPECT_EQ(again->catalog().find("Lang").asText(), "theirs");
    }
}

// The file specifies a negative length for an appended update. Skipping this update would lead back to the same offset,
// and never end.
TEST(PDFDoc, aWorkingCopyWithANegativeLengthIsSaved)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("copy.pdf");
    newDocument(1)->saveAs(path);
    const auto document = PDFDoc::open(path);
    addNote(*document, 1, "ours");
    document->saveChanges(path);
    const QByteArray mark = "\n%changes ";
    QByteArray copy = contentOf(path);
    copy.replace(copy.indexOf(mark) + mark.size(), 12, "-00000000064");
    const auto damaged = PDFDoc::open(copy);
    addNote(*damaged, 1, "later");
    EXPECT_EQ(notes(PDFDoc::open(damaged->saveToBuffer())->page(1)), (std::vector<QString>{"ours", "later"}));
}

// Usage rights (/UR3) allow a certain viewer to save the form. They are removed when the file is rewritten, because
// that viewer would report them as invalid.
TEST(PDFDoc, usageRightsDoNotCountAsSignature)
{
    const auto made = PDFDoc::open(sample("signed.pdf"));
    EXPECT_TRUE(made->invalidatesSignature(Compaction::On));
    Obj usageRights = made->catalog().find("AcroForm").find("Fields").at(0).find("V");
    usageRights.put("Reference", NewArray()).append(NewDict()).put("TransformMethod", Name{"UR3"});
    made->catalog().put("Perms", NewDict()).put("UR3", usageRights);
    const auto document = PDFDoc::open(made->saveToBuffer());
    EXPECT_FALSE(document->invalidatesSignature(Compaction::On));
    EXPECT_FALSE(PDFDoc::open(document->saveToBuffer(Compaction::On))->catalog().find("Perms"));
    addNote(*document, 1, "added");
    EXPECT_TRUE(PDFDoc::open(document->saveToBuffer())->catalog().find("Perms"));
}

// Other viewers report a signature as invalid after the first forbidden change. So the user is not warned of later
// ones.
TEST(PDFDoc, onlyTheFirstForbiddenChangeInvalidatesASignature)
{
    for (const int allowed : {1, 2, 3}) {
        const auto made = PDFDoc::open(sample("signed.pdf"));
        Obj signature = made->catalog().find("AcroForm").find("Fields").at(0).find("V");
        signature.put("Reference", NewArray()).append(NewDict()).put("TransformParams", NewDict()).put("P", allowed);
        made->catalog().put("Perms", NewDict()).put("DocMDP", signature);
        const auto document = PDFDoc::open(made->saveToBuffer());
        EXPECT_FALSE(document->invalidatesSignature());
        addNote(*document, 1, "added");
        EXPECT_EQ(document->invalidatesSignature(), allowed < 3) << allowed;
        const auto written = PDFDoc::open(document->saveToBuffer());
        addNote(*written, 1, "later");
        EXPECT_FALSE(written->invalidatesSignature()) << allowed;
    }
}

TEST(PDFDoc, changingALockedFieldInvalidatesASignature)
{
    struct Lock {
        const char* action;
        std::vector<QString> names;
        bool isFirstLocked, isSecondLocked;
    };
    const Lock locks[] = {
        {"All", {}, true, true}, {"Include", {"first"}, true, false}, {"Exclude", {"first"}, false, true}};
    for (const Lock& lock : locks) {
        const auto made = PDFDoc::open(sample("signed.pdf"));
        addWidget(*made, 1, {10, 10, 90, 30}, "Tx", "first");
        addWidget(*made, 1, {10, 50, 90, 70}, "Tx", "second");
        Obj use = made->fields().at(0).widget().obj().find("V").put("Reference", NewArray()).append(NewDict());
        use.put("TransformMethod", Name{"FieldMDP"});
        Obj terms = use.put("TransformParams", NewDict());
        terms.put("Action", Name{lock.action});
        Obj names = terms.put("Fields", NewArray());
        for (const QString& name : lock.names)
            names.append(name);
        for (const int field : {1, 2}) {
            const auto document = PDFDoc::open(made->saveToBuffer());
            document->fields().at(std::size_t(field)).setText("answer");
            EXPECT_EQ(document->invalidatesSignature(), field == 1 ? lock.isFirstLocked : lock.isSecondLocked)
                << lock.action << field;
        }
    }
}

// If the pages differ from the signed ones, other viewers report the signature as invalid, whatever other changes it
// allows.
TEST(PDFDoc, changingPagesInvalidatesASignature)
{
    const auto made = PDFDoc::open(sample("signed.pdf"));
    made->appendPage(made->createPage({0, 0, 100, 200}));
    const QByteArray signedFile = made->saveToBuffer();
    const auto turn = [](PDFDoc& document, PageRotation rotation) { document.page(2).setRotation(rotation); };
    const std::tuple<const char*, bool, std::function<void(PDFDoc&)>> changes[] = {
        {"written on", false, [](PDFDoc& document) { addNote(document, 2, "ours"); }},
        {"flattened", true,
            [](PDFDoc& document) {
                addNote(document, 2, "ours");
                document.page(2).flatten(document.page(2).annots());
            }},
        {"turned", true, [&](PDFDoc& document) { turn(document, PageRotation::Clockwise90); }},
        {"turned back", false,
            [&](PDFDoc& document) {
                turn(document, PageRotation::Clockwise90);
                turn(document, PageRotation::None);
            }},
        {"moved", true, [](PDFDoc& document) { document.reorderPages(1, {2, 1}); }},
        {"removed", true, [](PDFDoc& document) { document.removePage(2); }},
        {"added", true, [](PDFDoc& document) { document.appendPage(document.copyPage(document.page(2))); }},
        {"taken out again", false,
            [](PDFDoc& document) {
                document.insertPage(1, document.copyPage(document.page(2)));
                document.removePage(1);
            }},
    };
    const QTemporaryDir folder;
    for (const auto& [name, isEnd, change] : changes) {
        const auto document = PDFDoc::open(signedFile);
        change(*document);
        EXPECT_EQ(document->invalidatesSignature(), isEnd) << name;
        const QString copy = folder.filePath(name);
        document->saveChanges(copy);
        EXPECT_EQ(PDFDoc::open(copy)->invalidatesSignature(), isEnd) << name << ", after a restart";
    }
}

// Filling in an empty field of a signed form does not remove any signed content.
TEST(PDFDoc, onlyReplacedValuesCountAsRemovedContent)
{
    struct Answer {
        QByteArray value;
        const char* drawing;
        bool isReplaced;
    };
    for (const Answer& before :
        {Answer{"", "/Tx BMC 0 0 80 20 re s EMC", false}, Answer{"\xFE\xFF", "BT ( ) Tj ET", false},
            Answer{"", "BT /TiBI 9 Tf () Tj ET", false}, Answer{"", "BT (old) Tj ET", true},
            Answer{"", "BI /W 1 /H 1 /BPC 8 /CS /G ID x EI", true}, Answer{"old", "", true}}) {
        const auto made = PDFDoc::open(sample("signed.pdf"));
        Annot widget = addWidget(*made, 1, {10, 10, 90, 30}, "Tx", "name");
        if (!before.value.isEmpty())
            widget.obj().put("V", before.value);
        Obj drawing = made->createStream(before.drawing);
        drawing.put("BBox", Rectangle2D(0, 0, 80, 20));
        widget.setAppearance(drawing);
        made->catalog().find("AcroForm").put("NeedAppearances", true);
        const auto document = PDFDoc::open(made->saveToBuffer());
        Field field = document->fields().back();
        field.setText(QStringLiteral("Zoë"));
        field.refreshAppearance();
        EXPECT_EQ(document->keepsRemovedContent(), before.isReplaced) << before.value.toStdString() << before.drawing;
    }
}

// If the page with the signature was deleted, no signed content has to be preserved.
TEST(PDFDoc, removingItsPageRemovesASignature)
{
    const auto document = PDFDoc::open(sample("signed.pdf"));
    document->appendPage(document->createPage({0, 0, 100, 200}));
    document->removePage(1);
    EXPECT_FALSE(document->keepsRemovedContent());
    const QByteArray saved = document->saveToBuffer();
    EXPECT_FALSE(saved.contains("ByteRange"));
    qpdf::expectValid(saved);
}

// Other programs find a signature on its page, and validate it, even if the form does not list it.
TEST(PDFDoc, signatureThatTheFormDoesNotListIsFound)
{
    const auto document = PDFDoc::open(sample("signed.pdf"));
    document->catalog().erase("AcroForm");
    EXPECT_TRUE(document->invalidatesSignature(Compaction::On));
}

// Two pages can be equal, for example after one was duplicated. Making the file smaller must not merge them.
TEST(PDFDoc, compactionDoesNotMergeEqualPages)
{
    const auto made = PDFDoc::create();
    for (int page = 0; page < 2; ++page)
        made->appendPage(made->createPage({0, 0, 100, 200}));
    const QByteArray saved = made->saveToBuffer(Compaction::On);
    qpdf::expectValid(saved);
    const auto document = PDFDoc::open(saved);
    addNote(*document, 1, "first");
    EXPECT_EQ(notes(document->page(2)), std::vector<QString>());
}

// Without object streams, a file with a large structure tree would be more than twice as large.
TEST(PDFDoc, rewrittenFilesKeepObjectStreams)
{
    const QByteArray file = qpdf::run(newDocument(500)->saveToBuffer(), {"--object-streams=generate"}, true);
    for (const Compaction compaction : {Compaction::Off, Compaction::On}) {
        const auto document = PDFDoc::open(file);
        document->removePage(500);
        const QByteArray saved = document->saveToBuffer(compaction);
        qpdf::expectValid(saved);
        EXPECT_LT(saved.size(), file.size() * 3 / 2);
        EXPECT_EQ(order(*PDFDoc::open(saved)), order(*document));
    }
}

// With a wrong /Size, new objects would get numbers that are in use, or that viewers ignore.
TEST(PDFDoc, wrongSizeInTheTrailerIsCorrected)
{
    const QByteArray file = qpdf::run(newDocument(3)->saveToBuffer(), {"--object-streams=generate"}, true);
    const QByteArray count = QByteArray::number(PDFDoc::open(file)->trailer().find("Size").asInt().value_or(0));
    for (const char* const told : {"1", "9000000"}) {
        QByteArray wrong = file;
        wrong.replace("/Size " + count, "/Index [ 0 " + count + " ] /Size " + told);
        const auto document = PDFDoc::open(wrong);
        document->page(1).setRotation(PageRotation::Clockwise90);
        const auto saved = PDFDoc::open(document->saveToBuffer());
        EXPECT_FALSE(saved->wasRepaired()) << told;
        EXPECT_EQ(saved->pageCount(), 3) << told;
    }
}

// Viewers allocate memory for each object number up to the highest one.
TEST(PDFDoc, sparseObjectNumbersAreRenumbered)
{
    const auto made = PDFDoc::open(qpdf::run(newDocument(2)->saveToBuffer(), {"--object-streams=generate"}, true));
    for (int i = 0; i < 5000; ++i)
        made->createObject(NewDict());
    made->appendPage(made->createPage({0, 0, 100, 200}));
    made->removePage(1);
    const auto document = PDFDoc::open(made->saveToBuffer());
    ASSERT_GT(document->page(2).obj().number(), 5000);
    document->removePage(1);
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    EXPECT_LT(PDFDoc::open(saved)->page(1).obj().number(), 100);
}

// Some programs use an empty name ("/") for the only font of a page. Without a space after it, the next token would
// become the name, and the page would lose its text.
TEST(PDFDoc, emptyNamesStayEmpty)
{
    const auto made = newDocument(2);
    made->page(1).obj().put("Resources", NewDict()).put("Font", NewDict()).put("", made->createObject(NewDict()));
    const QByteArray file = made->saveToBuffer();
    for (const QByteArray& variant : {file, qpdf::run(file, {"--object-streams=generate"}, true)})
        for (const Compaction compaction : {Compaction::Off, Compaction::On}) {
            const auto document = PDFDoc::open(variant);
            document->removePage(2);
            const auto saved = PDFDoc::open(document->saveToBuffer(compaction));
            EXPECT_TRUE(saved->page(1).obj().find("Resources").find("Font").find("").isDict());
        }
}

TEST(PDFDoc, missingFilesAndFoldersAreReported)
{
    EXPECT_THROW(newDocument(1)->saveAs("/no/such/folder/file.pdf"), StorageError);
    EXPECT_THROW(PDFDoc::open(QString("/no/such/file.pdf")), NotFoundError);
}

// A file in a read-only folder cannot be replaced, only overwritten, while the document still reads the old content
// from it.
TEST(PDFDoc, fileInAReadOnlyFolderCanBeSavedRepeatedly)
{
    const auto made = newDocument(1);
    made->page(1).obj().put("Extra", made->createStream(QByteArray(100'000, 'x') + "end"));
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.pdf");
    made->saveAs(path);
    const auto setModes = [&](mode_t ofFile, mode_t ofFolder) {
        chmod(QFile::encodeName(path).constData(), ofFile);
        chmod(QFile::encodeName(folder.path()).constData(), ofFolder);
    };
    setModes(0666, 0555);
    {
        const OrdinaryUser user;
        const auto document = PDFDoc::open(path);
        for (const char* text : {"a", "b", "c"}) {
            addNote(*document, 1, text);
            document->saveAs(path);
        }
    }
    setModes(0666, 0755);
    const auto again = PDFDoc::open(path);
    EXPECT_FALSE(again->wasRepaired());
    EXPECT_EQ(notes(again->page(1)), (std::vector<QString>{"a", "b", "c"}));
    EXPECT_TRUE(again->page(1).obj().find("Extra").streamData().endsWith("xxend"));
}

// The cross-reference table has a wrong offset for the last page. This is only noticed when that page is read.
TEST(PDFDoc, lateRepairDoesNotDiscardEdits)
{
    const auto made = newDocument(3);
    addNote(*made, 1, "old");
    QByteArray file = made->saveToBuffer();
    const qsizetype page = file.lastIndexOf('\n', file.lastIndexOf(" 0 obj", file.indexOf("MediaBox[0 0 300"))) + 1;
    const auto listed = [](qsizetype place) { return QByteArray::number(place).rightJustified(10, '0') + " 00000 n"; };
    ASSERT_TRUE(file.contains(listed(page)));
    file.replace(listed(page), listed(page + 5));
    QByteArray withoutCatalog = file; // repairing this file does not find the catalog
    withoutCatalog[file.lastIndexOf('\n', file.lastIndexOf(" 0 obj", file.indexOf("/Catalog")))] = '%';

    for (const auto& [damaged, isEditedFirst] : {std::pair(file, true), {file, false}, {withoutCatalog, true}}) {
        const auto document = PDFDoc::open(damaged);
        ASSERT_FALSE(document->wasRepaired());
        Annot old = document->page(1).annot(0);
        if (isEditedFirst)
            old.setContents("edited");
        EXPECT_EQ(order(*document), (std::vector{1, 2, 3}));
        EXPECT_TRUE(document->wasRepaired());
        old.setContents("edited");
        addNote(*document, 1, "new");
        EXPECT_EQ(notes(PDFDoc::open(document->saveToBuffer())->page(1)), (std::vector<QString>{"edited", "new"}));
    }
}

TEST(PDFDoc, pagesMissingInTheCrossReferenceTableAreFound)
{
    const QByteArray file = newDocument(3)->saveToBuffer();
    const QByteArray update = "xref\n0 0\ntrailer\n<</Size 9/Root 1 0 R/Prev %1>>\nstartxref\n%1\n%%EOF\n";
    QByteArray onItself = file + update;
    onItself.replace("%1", QByteArray::number(file.size()));
    QByteArray oneTooHigh = file;
    oneTooHigh.replace("xref\n0 ", "xref\n1 ");
    for (const QByteArray& odd : {onItself, oneTooHigh}) {
        const auto document = PDFDoc::open(odd);
        EXPECT_EQ(order(*document), (std::vector{1, 2, 3}));
        addNote(*document, 1, "new");
        EXPECT_EQ(notes(PDFDoc::open(document->saveToBuffer())->page(1)), (std::vector<QString>{"new"}));
    }
}

// Without a catalog, the saved file would be empty, and replace the user's file.
TEST(PDFDoc, noFileIsWrittenWithoutACatalog)
{
    const auto document = newDocument(1);
    document->trailer().erase("Root");
    EXPECT_THROW(document->saveToBuffer(), FormatError);
}

TEST(PDFDoc, aFileThatEndsInItsFirstLineIsRefused)
{
    const QByteArray firstLine = "%PDF-1.7\n";
    for (qsizetype size = 1; size <= firstLine.size(); ++size)
        EXPECT_THROW(PDFDoc::open(firstLine.first(size)), EngineError) << size;
}

TEST(PDFDoc, missingPagesOfATruncatedFileAreDetected)
{
    const auto made = newDocument(3);
    for (int number = 1; number <= 3; ++number)
        made->page(number).obj().put("Contents", made->createStream("0 0 m"));
    const QByteArray file = made->saveToBuffer();
    struct Case {
        const char* firstLostObject;
        int pageCount;
        bool hasReadablePages, hasLostPages;
    };
    const QByteArray pageList = file.mid(file.indexOf("/Kids ") + 6, 1) + " 0 obj";
    for (const Case& c : {Case{"xref", 3, true, false}, Case{"9 0 obj", 3, true, true}, Case{"8 0 obj", 3, true, true},
             Case{pageList.constData(), 0, false, false}}) {
        const auto document = PDFDoc::open(file.left(file.indexOf(c.firstLostObject)));
        EXPECT_EQ(document->hasReadablePages(), c.hasReadablePages) << c.firstLostObject;
        EXPECT_EQ(document->hasLostPages(), c.hasLostPages) << c.firstLostObject;
        EXPECT_EQ(document->pageCount(), c.pageCount) << c.firstLostObject;
    }
}

TEST(PDFDoc, pagesAndPageTreeNodesAreDistinguishedByType)
{
    for (const auto& [kind, pageCount] : {std::pair("Page", 1), {"Pages", 0}}) {
        const auto made = newDocument(1);
        Obj page = made->page(1).obj();
        page.put("Type", Name{kind});
        page.put("Kids", NewArray());
        const auto document = PDFDoc::open(made->saveToBuffer());
        EXPECT_EQ(document->hasReadablePages(), pageCount > 0) << kind;
        EXPECT_EQ(document->pageCount(), pageCount) << kind;
    }
}

// Without subsections, each unused number would need an entry in the cross-reference table.
TEST(PDFDoc, unusedObjectNumbersDoNotEnlargeTheFile)
{
    QByteArray file = "%PDF-1.7\n";
    QByteArray table = "xref\n0 1\n0000000000 65535 f \n";
    const auto add = [&](int number, const QByteArray& content) {
        const QByteArray place = QByteArray::number(file.size()).rightJustified(10, '0');
        table += QByteArray::number(number) + " 1\n" + place + " 00000 n \n";
        file += QByteArray::number(number) + " 0 obj\n" + content + "\nendobj\n";
    };
    add(1, "<</Type/Catalog/Pages 2 0 R>>");
    add(2, "<</Type/Pages/Count 2/Kids[3 0 R 50000 0 R]>>");
    add(3, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]>>");
    add(50000, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>");
    const QByteArray start = QByteArray::number(file.size());
    file += table + "trailer\n<</Size 50001/Root 1 0 R>>\nstartxref\n" + start + "\n%%EOF\n";
    const auto document = PDFDoc::open(file);
    document->reorderPages(1, {2, 1});
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    EXPECT_EQ(order(*PDFDoc::open(saved)), (std::vector{2, 1}));
    EXPECT_LT(saved.size(), 2000);
}

// Undoing an edit before the file is saved leaves a gap in the object numbers. This must not count as an unreadable
// object.
TEST(PDFDoc, lossOfUnreadableObjectsIsDetected)
{
    const auto document = PDFDoc::open(newDocument(1)->saveToBuffer());
    static_cast<void>(document->createObject(NewDict()));
    document->setInfo("Title", QStringLiteral("A title"));
    QByteArray file = document->saveToBuffer();
    EXPECT_FALSE(PDFDoc::open(file)->losesContent(Compaction::On));
    EXPECT_TRUE(PDFDoc::open(file.replace("/Title", " Title"))->losesContent(Compaction::On));

    // Other programs replace a reference to a missing object with null. This is no loss of content.
    document->page(1).obj().put("Lost", std::vector{99.0, 0.0, 7.0});
    file = document->saveToBuffer().replace("[99 0 7]", "[99 0 R]");
    file = qpdf::run(file, {"--object-streams=generate"}, true);
    const auto again = PDFDoc::open(file);
    addNote(*again, 1, "new");
    EXPECT_FALSE(again->losesContent(Compaction::On));
    EXPECT_TRUE(again->saveToBuffer().startsWith(file));
}

// The file contains a stream whose /Length refers to the catalog, an unreadable object, and references to missing
// objects.
TEST(PDFDoc, savingADamagedFileCreatesAValidOne)
{
    const auto made = newDocument(1);
    Obj page = made->page(1).obj();
    QByteArray noise(20'000, '\0'); // random data, so that its length has five digits even after compression
    for (quint32 i = 0, number = 1; i < quint32(noise.size()); ++i)
        noise[i] = char((number = number * 1664525 + 1013904223) >> 24);
    page.put("Stream", made->createStream(noise));
    page.put("Lost", std::vector{9.0, 0.0, 7.0});
    QByteArray file = made->saveToBuffer();
    const qsizetype length = file.indexOf("/Length 2") + 8;
    file.replace(length, 5, "1 0 R").replace("[9 0 7]", "[9 0 R]");

    const auto document = PDFDoc::open(file);
    for (const char* text : {"a", "b", "c", "d"})
        addNote(*document, 1, text);
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    const auto again = PDFDoc::open(saved);
    EXPECT_EQ(order(*again), (std::vector{1}));
    EXPECT_EQ(notes(again->page(1)), (std::vector<QString>{"a", "b", "c", "d"}));
    EXPECT_FALSE(again->page(1).obj().find("Lost").at(0));
}

TEST(PDFDoc, streamsWithMissingDecodeParametersAreSaved)
{
    const auto source = newDocument(1);
    Obj picture = source->createStream("x");
    picture.put("Parms", NewArray());
    picture.put("Names", std::vector{1.0, 2.0});
    source->page(1).obj().put("Picture", picture);
    source->page(1).obj().find("Resources").put("XObject", NewDict()).put("P", picture);
    QByteArray file = source->saveToBuffer();
    // The engine cannot write a stream with these entries, so the entries got other keys, which are replaced here.
    file.replace("/Filter/FlateDecode", "").replace("/Parms[]", "/DecodeParms[]");
    file.replace("/Names[1 2]", "/Filter[/ASCIIHexDecode/FlateDecode]");
    file.truncate(file.lastIndexOf("xref\n"));

    const auto document = PDFDoc::open(file);
    ASSERT_TRUE(document->page(1).obj().find("Picture").find("DecodeParms").isArray());
    addNote(*document, 1, "new");
    EXPECT_EQ(notes(PDFDoc::open(document->saveToBuffer())->page(1)), std::vector<QString>{"new"});
    const auto target = newDocument(1);
    target->appendPage(target->importPages(*PDFDoc::open(file), {1}, false).front());
    EXPECT_EQ(PDFDoc::open(target->saveToBuffer())->pageCount(), 2);
}

TEST(PDFDoc, hexEncodedStreamsStayReadableAfterSaving)
{
    const auto source = newDocument(1);
    // Two streams that refer to the same filter array.
    Obj filters = source->createObject(NewArray());
    filters.append(Name{"ASCIIHexDecode"});
    filters.append(Name{"ASCII85Decode"});
    for (const char* key : {"First", "Second"}) {
        Obj picture = source->createStream("38 37 63 55 52 44 5D 69 2C 22 45 62 6F 38 30 7E 3E >"); // "Hello World!"
        picture.put("Latter", filters);
        source->page(1).obj().put(key, picture);
    }
    QByteArray file = qpdf::run(source->saveToBuffer(), {"--stream-data=uncompress"}, true);
    file.replace("/Latter ", "/Filter ");

    const auto document = PDFDoc::open(file);
    const auto copy = newDocument(1);
    copy->appendPage(copy->importPages(*document, {1}, false).front());
    copy->page(2).obj().put("First", copy->copyObject(document->page(1).obj().find("First")));
    for (int save = 0; save < 3; ++save) {
        addNote(*document, 1, "new");
        const auto saved = PDFDoc::open(document->saveToBuffer());
        const auto savedCopy = PDFDoc::open(copy->saveToBuffer());
        EXPECT_EQ(saved->page(1).obj().find("First").streamData(), "Hello World!") << save;
        EXPECT_EQ(saved->page(1).obj().find("Second").streamData(), "Hello World!") << save;
        EXPECT_EQ(savedCopy->page(2).obj().find("First").streamData(), "Hello World!") << save;
    }
}

// The repair of an encrypted file also finds the encryption dictionary, which must not be decrypted.
TEST(PDFDoc, damagedEncryptedFilesOpenAgainAfterSaving)
{
    QByteArray file = qpdf::encrypted(newDocument(1)->saveToBuffer(), "secret", "owner");
    file.truncate(file.lastIndexOf("startxref"));
    const auto document = PDFDoc::open(file);
    EXPECT_TRUE(document->wasRepaired());
    ASSERT_TRUE(document->unlock("secret"));
    EXPECT_TRUE(PDFDoc::open(document->saveToBuffer())->unlock("secret"));
}

// The cross-reference table has a wrong offset for the last page. The engine only notices this, and repairs the file,
// after it has read and decrypted all other objects.
TEST(PDFDoc, repairingAnEncryptedFileKeepsItsTexts)
{
    const auto made = newDocument(2);
    made->setInfo("Title", QStringLiteral("Contract"));
    QByteArray file = qpdf::encrypted(made->saveToBuffer(), {}, "owner");
    const qsizetype lastPage = file.lastIndexOf("trailer") - 2 * 20;
    file.replace(lastPage, 10, "0000000009");
    const auto document = PDFDoc::open(file);
    EXPECT_FALSE(document->wasRepaired());
    addNote(*document, 1, "new");
    EXPECT_TRUE(document->wasRepaired());
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    EXPECT_EQ(PDFDoc::open(saved)->info().find("Title").asText(), "Contract");
}

// A file that has lost a page must not be overwritten, whichever thread finds the damage. The file has 40,000 object
// numbers, because `prepareChanges` lets other threads read only once every few thousand objects.
TEST(PDFDoc, lostPagesAreDetectedByWhicheverThreadRepairsTheFile)
{
    const auto made = newDocument(2);
    made->page(1).obj().put("Contents", made->createStream("0 0 m"));
    QByteArray file = made->saveToBuffer();
    for (const Obj& lost : {made->page(1).obj().find("Contents"), made->page(2).obj()}) {
        const QByteArray head = "\n" + QByteArray::number(lost.number()) + " 0 obj";
        file.replace(head, QByteArray(head.size(), '\n'));
    }
    const QByteArray previous = file.mid(file.lastIndexOf("startxref") + 10).split('\n').front();
    const QByteArray place = QByteArray::number(file.size()).rightJustified(10, '0');
    file += "40000 0 obj\n<<>>\nendobj\n";
    const QByteArray xref = QByteArray::number(file.size());
    file += "xref\n40000 1\n" + place + " 00000 n \ntrailer\n<</Size 40001/Root 1 0 R/Prev " + previous
        + ">>\nstartxref\n" + xref + "\n%%EOF\n";

    for (const bool isDrawnBefore : {false, true}) {
        const auto document = PDFDoc::open(file);
        EXPECT_EQ(document->pageCount(), 2);
        if (isDrawnBefore)
            PDFDraw().toPng(document->page(1), 10, 10);
        EXPECT_EQ(document->wasRepaired(), isDrawnBefore);
        std::thread other([&] {
            while (!document->wasRepaired())
                std::this_thread::yield();
            (void)document->losesContent();
        });
        document->prepareChanges();
        other.join();
        EXPECT_TRUE(document->hasLostPages()) << isDrawnBefore;
    }
}

// Unencrypted parts of an encrypted file: the metadata stream, and a stream with an Identity filter.
TEST(PDFDoc, unencryptedStreamsOfAnEncryptedFileStayReadable)
{
    const auto document = PDFDoc::open(sample("clear-metadata.pdf"));
    document->reorderPages(1, {2, 1}); // makes the next save rewrite the whole file
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    EXPECT_EQ(poppler::text(saved), "Second page First page");
    for (const char* text : {"<?xpacket begin", "never enciphered"})
        EXPECT_TRUE(saved.contains(text)) << text;
}

TEST(PDFDoc, encryptedAttachmentsRequireNoPassword)
{
    const QByteArray file = sample("protected-attachment.pdf");
    const auto document = PDFDoc::open(file);
    ASSERT_FALSE(document->isLocked());
    document->reorderPages(1, {2, 1}); // makes the next save rewrite the whole file
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved, "secret");
    EXPECT_EQ(poppler::text(saved), "Second page First page");
    const QStringList attachment{"--password=secret", "--show-attachment=a.txt"};
    EXPECT_EQ(qpdf::run(saved, attachment, false), qpdf::run(file, attachment, false));
}

TEST(PDFDoc, wrongPasswordsDoNotAffectSaving)
{
    const auto plain = newDocument(1);
    addNote(*plain, 1, "before");
    plain->catalog().put("Lang", QStringLiteral("de-AT")); // the engine reads this text before it has the key
    const QByteArray file = qpdf::encrypted(plain->saveToBuffer(), "öffne", "owner");

    for (const Compaction compaction : {Compaction::Off, Compaction::On}) {
        const auto document = PDFDoc::open(file);
        EXPECT_TRUE(document->isLocked());
        EXPECT_THROW(document->saveToBuffer(), EngineError);
        EXPECT_FALSE(document->unlock("wrong"));
        EXPECT_TRUE(document->unlock("öffne"));
        EXPECT_FALSE(document->unlock("wrong"));
        EXPECT_TRUE(document->unlock("owner"));
        addNote(*document, 1, "after");

        const QByteArray saved = document->saveToBuffer(compaction);
        qpdf::expectValid(saved, "öffne");
        const auto again = PDFDoc::open(saved);
        EXPECT_TRUE(again->isLocked());
        ASSERT_TRUE(again->unlock("öffne"));
        EXPECT_EQ(notes(again->page(1)), (std::vector<QString>{"before", "after"}));
        EXPECT_EQ(again->catalog().find("Lang").asText(), "de-AT");
    }
}
