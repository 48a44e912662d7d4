#include <engine/FDFDoc.h>
#include <engine/Field.h>
#include <QStringEncoder>
#include <support/Qpdf.h>

using namespace rudu;

namespace {

Annot add(PDFDoc& document, AnnotType type, const QString& id)
{
    Annot annot = document.createAnnot(type, {10, 20, 30.5, 40});
    annot.setUniqueId(id);
    document.page(1).appendAnnot(annot);
    return annot;
}

Annot addField(PDFDoc& document, const char* kind, const QString& name)
{
    Annot widget = document.createAnnot(AnnotType::Widget, {10, 10, 90, 30});
    widget.obj().put("FT", Name{kind});
    widget.obj().put("T", name);
    Obj form = document.catalog().find("AcroForm");
    if (!form) {
        form = document.catalog().put("AcroForm", NewDict());
        form.put("Fields", NewArray());
    }
    form.find("Fields").append(widget.obj());
    document.page(1).appendAnnot(widget);
    return widget;
}

// Creates a page with annotations of several types, a text field and a check box.
std::shared_ptr<PDFDoc> newDocument()
{
    auto document = PDFDoc::create();
    document->appendPage(document->createPage({0, 0, 100, 100}));
    Annot ink = add(*document, AnnotType::Ink, "ink");
    ink.setInkStrokes({{{1, 2}, {3, 4.25}}, {{5, 6}}});
    ink.setColor(Color{1, 0, 0.2});
    ink.setBorderWidth(2.5);
    Obj form = document->createStream("1 0 0 rg 0 0 5 5 re f");
    form.put("Subtype", Name{"Form"});
    form.put("BBox", Rectangle2D(0, 0, 5, 5));
    ink.setAppearance(form);

    Annot line = add(*document, AnnotType::Line, "line");
    line.setLine({1, 2, 30, 40});
    line.setEndings("None", "ClosedArrow");
    line.obj().put("Measure", NewDict()).put("R", QStringLiteral("1 cm = 1 m"));
    Annot note = add(*document, AnnotType::Text, "note");
    note.setContents("Fish & <chips>\r\"ü\" \U0001F600");
    note.setCreationDate(QDateTime({2024, 5, 6}, {7, 8, 9}, Qt::UTC));
    note.obj().put("IRT", line.obj());

    addField(*document, "Tx", "address.street").field().setText("Main & Side");
    addField(*document, "Btn", "agreed").field().setOn(true);
    return document;
}

} // namespace

TEST(FDFDoc, importRestoresAnnotationsAndFieldValues)
{
    const auto document = newDocument();
    Annot sizes = addField(*document, "Ch", "sizes");
    sizes.obj().put("Ff", 1 << 21);
    sizes.field().setValues({"M", "L"});
    const QByteArray xfdf = FDFDoc::extract(*document).toXfdf();
    EXPECT_TRUE(xfdf.contains("<value>Main &amp; Side</value>"));

    Page page = document->page(1);
    for (int i = 0; i < 3; ++i)
        page.removeAnnot(0);
    for (Field field : document->fields())
        field.setValues({field.type() == FieldType::CheckBox ? "Off" : ""});
    const FDFDoc read = FDFDoc::fromXfdf(xfdf);
    read.mergeInto(*document);
    read.mergeInto(*document); // the second import must replace the same annotations

    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    const auto again = PDFDoc::open(saved);
    ASSERT_EQ(again->page(1).annotCount(), 6);
    const Annot ink = again->page(1).annot(3);
    EXPECT_EQ(ink.inkStrokes(), (std::vector<std::vector<Point2D>>{{{1, 2}, {3, 4.25}}, {{5, 6}}}));
    EXPECT_EQ(ink.bounds(), Rectangle2D(10, 20, 30.5, 40));
    EXPECT_EQ(ink.borderWidth(), 2.5);
    EXPECT_EQ(ink.appearance().streamData(), "1 0 0 rg 0 0 5 5 re f");
    const Annot line = again->page(1).annot(4);
    EXPECT_EQ(line.endEnding(), "ClosedArrow");
    EXPECT_EQ(line.obj().find("Measure").find("R").asText(), "1 cm = 1 m");
    const Annot note = again->page(1).annot(5);
    EXPECT_EQ(note.contents(), "Fish & <chips>\r\"ü\" \U0001F600");
    EXPECT_EQ(note.creationDate(), QDateTime({2024, 5, 6}, {7, 8, 9}, Qt::UTC));
    EXPECT_EQ(note.obj().find("IRT"), line.obj());
    EXPECT_EQ(again->fields().at(0).text(), "Main & Side");
    EXPECT_TRUE(again->fields().at(1).isOn());
    EXPECT_EQ(again->fields().at(2).selected(), (std::vector<QString>{"M", "L"}));

    Annot secret = addField(*again, "Tx", "password");
    secret.field().setText("hunter2");
    secret.obj().put("Ff", 1 << 13);
    EXPECT_FALSE(FDFDoc::extract(*again).toXfdf().contains("hunter2"));
}

// An annotation without an ID is skipped if the page already has an equal one. A reply that is only in the document
// must stay attached to the annotation that the import replaces.
TEST(FDFDoc, annotationsWithoutIdAreNotDuplicated)
{
    const auto document = newDocument();
    const Annot nameless = add(*document, AnnotType::Square, {});
    const QByteArray xfdf = FDFDoc::extract(*document).toXfdf();
    const Annot answer = add(*document, AnnotType::Text, "later");
    answer.obj().put("IRT", document->page(1).annot(1).obj());
    FDFDoc::fromXfdf(xfdf).mergeInto(*document);

    const std::vector<Annot> annots = document->page(1).annots();
    ASSERT_EQ(annots.size(), 7);
    EXPECT_EQ(annots[5], nameless);
    EXPECT_EQ(annots[1].uniqueId(), "line");
    EXPECT_EQ(annots[6].obj().find("IRT"), annots[1].obj());
}

// Two users have a copy of the same document. One of them adds a reply to the text of a note. Importing the note from
// the other copy must not remove the reply.
TEST(FDFDoc, importingAnOlderVersionKeepsTheReply)
{
    struct State {
        const char* words;
        int hour;
        double x = 10;
        double height = 20;
    };
    const auto copyWith = [](const State& state) {
        const auto document = newDocument();
        Annot note = document->page(1).annot(2);
        note.setContents(state.words);
        note.setBounds({state.x, 40 - state.height, state.x + 20, 40});
        if (state.hour > 0)
            note.setModificationDate(QDateTime({2024, 5, 6}, {state.hour, 0}, Qt::UTC));
        return document;
    };
    const State answered{"Right? Yes.", 10};
    const struct {
        State first;
        State second;
        const char* words;
    } cases[] = {
        {answered, {"Right?", 9}, "Right? Yes."}, // older state without the reply
        {answered, {"Right?", 11, 50}, "Right? Yes."}, // moved by a user whose copy did not contain the reply
        {answered, {"Right?", 11}, "Right?"}, // the reply was deleted
        {answered, {"Right?", 11, 10, 10}, "Right?"}, // the reply was deleted, so the text box is one line shorter
        {answered, {"Right? No.", 11}, "Right? No."},
    };
    for (const auto& [first, second, words] : cases) {
        for (const auto& [present, imported] : {std::pair(first, second), std::pair(second, first)}) {
            const auto document = copyWith(present);
            FDFDoc::fromXfdf(FDFDoc::extract(*copyWith(imported)).toXfdf()).mergeInto(*document);
            EXPECT_EQ(document->page(1).annot(2).contents(), words) << present.words << " " << imported.words;
        }
    }
    const auto document = copyWith(answered);
    FDFDoc::fromXfdf(FDFDoc::extract(*copyWith({"Right? No.", 0})).toXfdf()).mergeInto(*document);
    // The imported text has no modification date, so it is not known to be older.
    EXPECT_EQ(document->page(1).annot(2).contents(), "Right? No.");
}

// XFDF of other software lacks the complete annotation dictionaries that this program adds.
TEST(FDFDoc, readsXfdfOfOtherPrograms)
{
    const auto document = newDocument();
    FDFDoc::fromXfdf(R"(<?xml version="1.0" encoding="UTF-8"?>
        <xfdf xmlns="http://ns.adobe.com/xfdf/" xml:space="preserve"><annots>
          <polygon page="0" rect="0,0,9,9" color="#FF0000" style="cloudy" intensity="2" width="3" flags="print,locked"
              name="new" title="A &amp; B" IT="PolygonCloud"><contents>&lt;&#228;&gt;</contents><vertices>1,2;3,4;5,6.5</vertices></polygon>
          <text page="7" rect="0,0,9,9" name="elsewhere"/>
          <highlight page="0" rect="0,0,9,9" inreplyto="new" coords="1,2,3,4,5,6,7,8"><popup page="0" rect="0,0,9,9"/></highlight>
        </annots></xfdf>)")
        .mergeInto(*document);

    ASSERT_EQ(document->page(1).annotCount(), 7);
    const Annot polygon = document->page(1).annot(5);
    EXPECT_EQ(polygon.type(), AnnotType::Polygon);
    EXPECT_EQ(polygon.color(), (Color{1, 0, 0}));
    EXPECT_TRUE(polygon.isCloudy());
    EXPECT_EQ(polygon.obj().find("IT").asName(), "PolygonCloud");
    EXPECT_EQ(polygon.borderWidth(), 3);
    EXPECT_EQ(polygon.title(), "A & B");
    EXPECT_EQ(polygon.contents(), "<ä>");
    EXPECT_EQ(polygon.vertices(), (std::vector<Point2D>{{1, 2}, {3, 4}, {5, 6.5}}));
    EXPECT_EQ(polygon.obj().find("F").asInt(), 4 | 128);
    const Annot highlight = document->page(1).annot(6);
    EXPECT_EQ(highlight.quads(), (std::vector<TextQuad2D>{{{1, 2}, {3, 4}, {5, 6}, {7, 8}}}));
    EXPECT_EQ(highlight.obj().find("IRT"), polygon.obj());
}

// Some programs write the text only as rich text.
TEST(FDFDoc, richTextIsReadAsPlainText)
{
    const auto document = newDocument();
    FDFDoc::fromXfdf(R"(<xfdf><annots>
          <text page="0" rect="0,0,9,9"><contents-richtext><body xmlns="http://www.w3.org/1999/xhtml">
            <p dir="ltr"><span>Fish</span> <b>&amp;</b> chips,<br/>please.</p>
            <p/><p>Thanks</p>
          </body></contents-richtext></text>
          <text page="0" rect="0,0,9,9"><contents-richtext><body><p>Old</p></body></contents-richtext><contents>New</contents></text>
        </annots></xfdf>)")
        .mergeInto(*document);
    EXPECT_EQ(document->page(1).annot(5).contents(), "Fish & chips,\nplease.\n\nThanks");
    EXPECT_EQ(document->page(1).annot(6).contents(), "New");
}

TEST(FDFDoc, declaredXmlEncodingIsUsed)
{
    const QString text = QStringLiteral("<?xml version='1.0' encoding='%1'?><xfdf><annots><text page='0' "
                                        "rect='0,0,9,9'><contents>Grüße</contents></text></annots></xfdf>");
    QStringEncoder utf16(QStringConverter::Utf16, QStringConverter::Flag::WriteBom);
    const QByteArray files[] = {
        text.arg("UTF-8").toUtf8(), text.arg("ISO-8859-1").toLatin1(), utf16(text.arg("UTF-16"))};
    for (const QByteArray& file : files) {
        const auto document = PDFDoc::create();
        document->appendPage(document->createPage({0, 0, 100, 100}));
        FDFDoc::fromXfdf(file).mergeInto(*document);
        EXPECT_EQ(document->page(1).annot(0).contents(), QStringLiteral("Grüße"));
    }
}

// Fields can be nested so deeply that recursion would overflow the stack.
TEST(FDFDoc, deeplyNestedXfdfFieldsDoNotOverflowTheStack)
{
    constexpr int depth = 200'000;
    const QByteArray xfdf =
        "<xfdf><fields><field name='address'><field name='street'><value>Main</value></field></field>"
        + QByteArray("<field name=''>").repeated(depth) + QByteArray("</field>").repeated(depth) + "</fields></xfdf>";
    const auto document = newDocument();
    FDFDoc::fromXfdf(xfdf).mergeInto(*document);
    EXPECT_EQ(document->fields().at(0).text(), "Main");
}

TEST(FDFDoc, invalidXfdfAndDtdsAreRejected)
{
    for (const char* text : {
             "",
             "no markup",
             "<other/>",
             "<xfdf><annots><text rect='1,2'></annots></xfdf>",
             "<xfdf><annots><text rect='1,2,x,4'/></annots></xfdf>",
             "<xfdf><annots><text opacity=' '/></annots></xfdf>",
             "<xfdf><annots><text color='red'/></annots></xfdf>",
             "<xfdf><annots><text title='&unknown;'/></annots></xfdf>",
             "<!DOCTYPE xfdf [<!ENTITY a 'b'>]><xfdf><annots><text title='&a;'/></annots></xfdf>",
             "<!DOCTYPE xfdf SYSTEM 'file:///etc/passwd'><xfdf/>",
         })
        EXPECT_THROW(FDFDoc::fromXfdf(text), FormatError) << text;
}
