#include <engine/Field.h>
#include <engine/PDFDoc.h>
#include <engine/PDFRasterizer.h>
#include <engine/ReadingLimit.h>
#include <support/Poppler.h>
#include <support/Qpdf.h>

using namespace rudu;

namespace {

std::shared_ptr<PDFDoc> newDocument()
{
    auto document = PDFDoc::create();
    document->appendPage(document->createPage({0, 0, 100, 100}));
    return document;
}

Obj redSquare(PDFDoc& document)
{
    Obj form = document.createStream("1 0 0 rg 0 0 10 10 re f");
    form.put("Type", Name{"XObject"});
    form.put("Subtype", Name{"Form"});
    form.put("BBox", Rectangle2D(0, 0, 10, 10));
    return form;
}

constexpr int size = 100;

std::vector<uchar> pixels(const Page& page, bool withAnnotations = true)
{
    std::vector<uchar> buffer(size * size * 4, 0xFF);
    PDFRasterizer rasterizer;
    rasterizer.setDrawAnnotations(withAnnotations);
    rasterizer.setDrawFields(withAnnotations);
    EXPECT_TRUE(rasterizer.rasterize(page, buffer.data(), size, size, size * 4, Matrix2D(), {0, 0, size, size}));
    return buffer;
}

// Returns the color at a point of the page, as blue, green and red.
std::array<int, 3> pixel(const Page& page, int x, int y, bool withAnnotations = true)
{
    const std::vector<uchar> buffer = pixels(page, withAnnotations);
    const uchar* const found = &buffer[std::size_t(y * size + x) * 4];
    return {found[0], found[1], found[2]};
}

constexpr std::array red = {0, 0, 255};
constexpr std::array white = {255, 255, 255};

// Adds a widget to the first page. It belongs to the parent if there is one, and otherwise to the form.
Annot addWidget(PDFDoc& document, Obj parent = {})
{
    Annot widget = document.createAnnot(AnnotType::Widget, {5, 5, 95, 95});
    Obj form = document.catalog().find("AcroForm");
    if (!form) {
        form = document.catalog().put("AcroForm", NewDict());
        form.put("Fields", NewArray());
        form.put("DA", QStringLiteral("0 0 1 rg /Helv 0 Tf"));
    }
    if (parent)
        widget.obj().put("Parent", parent);
    (parent ? parent.find("Kids") : form.find("Fields")).append(widget.obj());
    document.page(1).appendAnnot(widget);
    return widget;
}

} // namespace

// Entries that other software omits, or writes in an unusual way.
TEST(Annot, invalidEntriesAreClampedOrReadAsDefaults)
{
    const auto document = newDocument();
    Annot annot = document->createAnnot(AnnotType::Square, {9, 8, 1, 2});
    EXPECT_EQ(annot.bounds(), Rectangle2D(1, 2, 9, 8));
    EXPECT_EQ(annot.opacity(), 1);
    EXPECT_EQ(annot.borderWidth(), 1);
    EXPECT_EQ(annot.uniqueId(), "");
    EXPECT_FALSE(annot.color());
    EXPECT_FALSE(annot.creationDate());
    EXPECT_FALSE(annot.appearance());
    EXPECT_TRUE(annot.quads().empty());

    Obj entries = annot.obj();
    entries.put("C", std::vector{0.0, 0.0, 0.0, 0.5}); // CMYK
    entries.put("IC", std::vector<double>());
    entries.put("Border", std::vector{0.0, 0.0, 7.0});
    entries.put("CreationDate", QStringLiteral("D:20240301"));
    entries.put("M", QStringLiteral("yesterday"));
    entries.put("Contents", 17);
    EXPECT_EQ(annot.color(), (Color{0.5, 0.5, 0.5}));
    EXPECT_FALSE(annot.interiorColor());
    EXPECT_EQ(annot.borderWidth(), 7);
    EXPECT_EQ(annot.creationDate(), QDateTime({2024, 3, 1}, {0, 0}, Qt::UTC));
    EXPECT_FALSE(annot.modificationDate());
    EXPECT_EQ(annot.contents(), "");
    entries.put("C", std::vector{-3.0, 0.5, 900.0});
    EXPECT_EQ(annot.color(), (Color{0, 0.5, 1}));
    annot.setBorderWidth(-5);
    EXPECT_EQ(annot.borderWidth(), 0);

    entries.put("Subtype", Name{"Stamp"});
    EXPECT_TRUE(annot.isMarkup());
    entries.put("Subtype", Name{"NoSuchKind"});
    EXPECT_EQ(annot.type(), AnnotType::Unknown);
    entries.erase("Subtype");
    EXPECT_FALSE(annot.isValid());
}

// Copied pages and optimized files share one border dictionary between several annotations.
TEST(Annot, editingASharedBorderChangesOnlyOneAnnotation)
{
    const auto document = newDocument();
    const Obj border = document->createObject(NewDict());
    std::vector<Annot> annots;
    for (int i = 0; i < 2; ++i) {
        annots.push_back(document->createAnnot(AnnotType::Square, {10, 10, 20, 20}));
        annots.back().obj().put("BS", border);
        annots.back().obj().put("BE", border);
    }
    annots[0].setBorderWidth(5);
    annots[0].setCloudy(true);
    EXPECT_EQ(annots[0].borderWidth(), 5);
    EXPECT_TRUE(annots[0].isCloudy());
    EXPECT_EQ(annots[1].borderWidth(), 1);
    EXPECT_FALSE(annots[1].isCloudy());

    annots[0].obj().put("BS", annots[0].obj()); // malicious file: the border is the annotation itself
    annots[0].setBorderWidth(7);
    EXPECT_FALSE(annots[0].obj().find("BS").find("BS"));
}

// The limit grows with the size of the file, so that a page with days of handwriting is read completely. A small
// malicious file still cannot exhaust the memory.
TEST(Annot, readingLimitAllowsReadingTheFileOnce)
{
    const auto made = PDFDoc::create();
    made->appendPage(made->createPage({0, 0, 100, 100}));
    Annot ink = made->createAnnot(AnnotType::Ink, {0, 0, 100, 100});
    ink.setInkStrokes(std::vector(100, std::vector(100, Point2D(10.5, 20.5))));
    made->page(1).appendAnnot(ink);
    const auto document = PDFDoc::open(made->saveToBuffer());
    const std::lock_guard lock(document->mutex());
    const Annot read = document->page(1).annot(0);
    const ReadingLimit limit(*document, 0);
    EXPECT_EQ(read.inkStrokes(), ink.inkStrokes());
    EXPECT_FALSE(limit.isReached());
    for (int i = 0; i < 10; ++i)
        static_cast<void>(read.inkStrokes());
    EXPECT_TRUE(limit.isReached());
}

TEST(Annot, datesKeepTheirUtcOffset)
{
    struct {
        const char* text;
        const char* date;
    } const cases[] = {
        {"D:20240229230507-05'30'", "2024-02-29T23:05:07-05:30"},
        {"D:20240229230507-05'30", "2024-02-29T23:05:07-05:30"},
        {"D:20240229230507Z", "2024-02-29T23:05:07+00:00"},
        {"D:20240229230507+15'00'", "2024-02-29T23:05:07+01:00"},
        {"202402", "2024-02-01T00:00:00+00:00"},
        {"D:00000101000000Z", ""},
        {"D:20240230000000Z", ""},
    };
    const auto document = newDocument();
    for (const auto& [text, date] : cases) {
        const auto read = document->createObject(QString::fromLatin1(text)).asDate();
        EXPECT_EQ(read.has_value(), *date != 0) << text;
        if (read)
            EXPECT_EQ(*read, QDateTime::fromString(date, Qt::ISODate)) << text;
    }
}

// Some programs remove objects to which the file still refers.
TEST(Annot, annotationThatRefersToAMissingObjectIsDrawn)
{
    const auto document = newDocument();
    Annot plain = document->createAnnot(AnnotType::Square, {60, 60, 80, 80});
    plain.setInteriorColor(Color{1, 0, 0});
    plain.obj().put("Xa", Name{"aaaaaaaa"});
    document->page(1).appendAnnot(plain);
    QByteArray file = document->saveToBuffer();
    ASSERT_TRUE(file.contains("/Xa/aaaaaaaa"));
    EXPECT_EQ(pixel(PDFDoc::open(file.replace("/Xa/aaaaaaaa", "/OC 900 0 R "))->page(1), 70, 70), red);
}

// Without a /Rect, MuPDF would draw the annotation over the whole page.
TEST(Annot, annotationWithoutRectIsNotDrawn)
{
    const auto document = newDocument();
    Annot annot = document->createAnnot(AnnotType::Stamp, {60, 60, 80, 80});
    annot.setAppearance(redSquare(*document));
    document->page(1).appendAnnot(annot);
    EXPECT_EQ(pixel(document->page(1), 70, 70), red);
    annot.obj().erase("Rect");
    EXPECT_EQ(pixel(document->page(1), 70, 70), white);
}

TEST(Annot, flattenedAnnotationsLookAsBefore)
{
    const auto document = newDocument();
    Page page = document->page(1);
    // The page content ends with an active transformation, which must not affect the flattened annotations.
    page.obj().put("Contents", document->createStream("0.5 0 0 0.5 50 50 cm"));
    Annot shown = document->createAnnot(AnnotType::Stamp, {20, 60, 40, 80});
    shown.setAppearance(redSquare(*document));
    // Rotated, scaled and moved; the appearance must still fill the bounds.
    shown.appearance().put("Matrix", Matrix2D{0, 3, -3, 0, 7, 7});
    Annot hidden = document->createAnnot(AnnotType::Stamp, {60, 20, 80, 40});
    hidden.setAppearance(redSquare(*document));
    hidden.obj().put("F", 2);
    // Every viewer draws this type without an appearance stream.
    Annot plain = document->createAnnot(AnnotType::Square, {60, 60, 80, 80});
    plain.setInteriorColor(Color{1, 0, 0});
    for (const Annot& annot : {shown, hidden, plain})
        page.appendAnnot(annot);
    ASSERT_EQ(pixel(page, 21, 61), red);
    ASSERT_EQ(pixel(page, 70, 70), red);

    for (const Annot& annot : {shown, hidden, plain})
        page.flatten({annot});
    EXPECT_EQ(page.annotCount(), 0);
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    const auto again = PDFDoc::open(saved);
    EXPECT_EQ(pixel(again->page(1), 21, 61), red);
    EXPECT_EQ(pixel(again->page(1), 38, 78), red);
    EXPECT_EQ(pixel(again->page(1), 70, 70), red);
    EXPECT_EQ(pixel(again->page(1), 42, 70), white);
    EXPECT_EQ(pixel(again->page(1), 70, 30), white);
}

TEST(Annot, unbalancedPageContentDoesNotMoveFlattenedAnnotations)
{
    for (const char* const content :
        {"q 0.5 0 0 0.5 0 0 cm q 0.5 0 0 0.5 9 9 cm", "Q Q 0.5 0 0 0.5 0 0 cm", "Q q q Q 0.5 0 0 0.5 0 0 cm q"}) {
        const auto document = newDocument();
        Page page = document->page(1);
        page.obj().put("Contents", document->createStream(content));
        Annot annot = document->createAnnot(AnnotType::Stamp, {20, 60, 40, 80});
        annot.setAppearance(redSquare(*document));
        page.appendAnnot(annot);
        const auto before = pixels(page);
        page.flatten({annot});
        EXPECT_EQ(pixels(page), before) << content;
    }
}

TEST(Annot, flatteningWorksIfThePageIsItsOwnResourceDictionary)
{
    const auto document = newDocument();
    Page page = document->page(1);
    page.obj().put("Resources", page.obj());
    Annot annot = document->createAnnot(AnnotType::Stamp, {20, 60, 40, 80});
    annot.setAppearance(redSquare(*document));
    page.appendAnnot(annot);
    page.flatten({annot});
    EXPECT_EQ(pixel(page, 30, 70), red);
}

TEST(Annot, noteIconHasTheColorOfTheNote)
{
    const auto document = newDocument();
    Annot note = document->createAnnot(AnnotType::Text, {0, 0, 96, 96});
    note.setColor(Color{1, 0, 0});
    note.refreshNoteAppearance();
    document->page(1).appendAnnot(note);
    EXPECT_EQ(pixel(document->page(1), 20, 78), red);
    qpdf::expectValid(document->saveToBuffer());
}

TEST(Field, attributesAreInheritedFromParentFields)
{
    const auto document = newDocument();
    Obj address = document->createObject(NewDict());
    address.put("T", QStringLiteral("address"));
    address.put("FT", Name{"Tx"});
    address.put("Ff", 1 | 1 << 12);
    address.put("MaxLen", 20);
    address.put("Q", 1);
    address.put("V", QStringLiteral("Elm"));
    address.put("Kids", NewArray());
    address.put("Parent", address); // damaged: the field is its own ancestor
    Annot widget = addWidget(*document, address);
    widget.obj().put("T", QStringLiteral("street"));

    const Field field = widget.field();
    EXPECT_EQ(field.type(), FieldType::Text);
    EXPECT_TRUE(field.name().endsWith("address.street"));
    EXPECT_TRUE(field.has(FieldFlag::ReadOnly));
    EXPECT_TRUE(field.has(FieldFlag::Multiline));
    EXPECT_FALSE(field.has(FieldFlag::Password));
    EXPECT_EQ(field.maxLength(), 20);
    EXPECT_EQ(field.text(), "Elm");
    EXPECT_EQ(field.alignment(), CharacterAlignment::Center);
    EXPECT_EQ(widget.defaultAppearance()->fill, (Color{0, 0, 1}));
    EXPECT_EQ(widget.defaultAppearance()->fontSize, 0);
}

// Three radio buttons, two of which have the same name for their "on" state.
TEST(Field, oneRadioButtonIsOnAtATime)
{
    const auto document = newDocument();
    Obj group = document->createObject(NewDict());
    group.put("T", QStringLiteral("size"));
    group.put("FT", Name{"Btn"});
    group.put("Ff", 1 << 15);
    group.put("Kids", NewArray());
    std::vector<Field> buttons;
    for (const char* state : {"S", "M", "M"}) {
        Annot widget = addWidget(*document, group);
        widget.obj().put("AP", NewDict()).put("N", NewDict()).put(state, redSquare(*document));
        buttons.push_back(widget.field());
    }
    const auto areOn = [&] { return std::array{buttons[0].isOn(), buttons[1].isOn(), buttons[2].isOn()}; };

    EXPECT_EQ(areOn(), (std::array{false, false, false}));
    buttons[2].setOn(true);
    EXPECT_EQ(areOn(), (std::array{false, false, true}));
    EXPECT_EQ(buttons[0].text(), "M");
    buttons[0].setOn(true);
    EXPECT_EQ(areOn(), (std::array{true, false, false}));
    buttons[0].setText("M");
    EXPECT_EQ(areOn(), (std::array{false, true, false}));
    buttons[1].setOn(false);
    EXPECT_EQ(areOn(), (std::array{false, false, false}));
}

// Each button is a field of its own, and /Fields contains only the first one. Their appearances have no area, and only
// /V tells which button is on.
TEST(Field, radioButtonsOfOneNameAreOneGroup)
{
    const auto document = newDocument();
    std::vector<Field> buttons;
    for (const char* state : {"S", "M", "L"}) {
        Annot widget = addWidget(*document);
        Obj button = widget.obj();
        button.put("T", QStringLiteral("size"));
        button.put("FT", Name{"Btn"});
        button.put("Ff", 1 << 15);
        button.put("V", Name{"M"});
        button.put("AP", NewDict()).put("N", NewDict()).put(state, document->createStream({}));
        buttons.push_back(widget.field());
    }
    Obj form = document->catalog().find("AcroForm");
    form.put("NeedAppearances", true);
    for (Obj fields = form.find("Fields"); fields.size() > 1;)
        fields.eraseAt(1);
    const auto areOn = [&] { return std::array{buttons[0].isOn(), buttons[1].isOn(), buttons[2].isOn()}; };

    EXPECT_EQ(areOn(), (std::array{false, true, false}));
    buttons[2].setOn(true);
    buttons[2].refreshAppearance();
    EXPECT_EQ(areOn(), (std::array{false, false, true}));
    for (const Field& button : buttons) {
        EXPECT_EQ(button.text(), "L");
        EXPECT_TRUE(button.widget().appearance().find("BBox").asRectangle()->hasDimensions());
    }
}

TEST(Field, radioButtonDoesNotChangeATextFieldOfTheSameName)
{
    const auto document = newDocument();
    const auto addField = [&](const char* type, const QString& name) {
        Obj field = addWidget(*document).obj();
        field.put("FT", Name{type});
        if (!name.isNull())
            field.put("T", name);
        return Field(field);
    };
    for (const QString& name : {QString(), QStringLiteral("size")}) {
        Field text = addField("Tx", name);
        text.setText("typed");
        Field button = addField("Btn", name);
        button.widget().obj().put("Ff", 1 << 15);
        button.setOn(true);
        EXPECT_EQ(text.text(), "typed");
    }
}

TEST(Field, radioButtonHasTheNameOfItsOption)
{
    const auto document = newDocument();
    Annot widget = addWidget(*document);
    const auto choice = [&](const char* state) {
        widget.obj().put("AP", NewDict()).put("N", NewDict()).put(state, redSquare(*document));
        return widget.field().optionName();
    };

    EXPECT_EQ(choice("1"), "1");
    Obj names = widget.obj().put("Opt", NewArray());
    names.append(QStringLiteral("No"));
    names.append(QStringLiteral("Yes"));
    EXPECT_EQ(choice("1"), "Yes");
    EXPECT_EQ(choice("2"), "2");
    EXPECT_EQ(choice("Maybe"), "Maybe");
}

// With an /Encoding, some viewers find no check mark in ZapfDingbats.
TEST(Field, generatedCheckMarkFontHasNoEncoding)
{
    const auto document = newDocument();
    Annot widget = addWidget(*document);
    widget.obj().put("FT", Name{"Btn"});
    widget.obj().put("T", QStringLiteral("agreed"));
    widget.field().setOn(true);
    widget.field().refreshAppearance();
    const Obj font = widget.appearance().find("Resources").find("Font").find("ZaDb");
    EXPECT_EQ(font.find("BaseFont").asName(), "ZapfDingbats");
    EXPECT_FALSE(font.find("Encoding"));
}

// Some programs omit the font of the check marks. In any other font, an "l" looks like a thin bar instead of a dot.
TEST(Field, checkMarkWithMissingFontIsVisible)
{
    const auto document = newDocument();
    Annot widget = addWidget(*document);
    widget.obj().put("FT", Name{"Btn"});
    widget.obj().put("T", QStringLiteral("agreed"));
    Obj drawing = document->createStream("BT / 90 Tf 10 10 Td (l) Tj ET");
    drawing.put("Subtype", Name{"Form"});
    drawing.put("BBox", Rectangle2D(0, 0, 90, 90));
    widget.obj().put("AP", NewDict()).put("N", NewDict()).put("Agreed", drawing);
    widget.obj().put("AS", Name{"Agreed"});
    const auto isDot = [](const Page& page) { return pixel(page, 30, 45) != white && pixel(page, 70, 45) != white; };
    EXPECT_TRUE(isDot(document->page(1)));
    EXPECT_FALSE(drawing.find("Resources"));

    const auto flat = PDFDoc::open(document->saveToBuffer());
    flat->page(1).flatten(flat->page(1).annots());
    EXPECT_TRUE(isDot(flat->page(1)));

    widget.field().setOn(true);
    widget.field().refreshAppearance();
    EXPECT_EQ(widget.appearance(), drawing);
    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    const QImage elsewhere = poppler::draw(saved);
    EXPECT_NE(elsewhere.pixelColor(elsewhere.width() * 3 / 10, elsewhere.height() / 2), QColor(Qt::white));
}

TEST(Field, crossInATextFontIsNotACheckMark)
{
    const auto document = newDocument();
    Annot widget = addWidget(*document);
    widget.obj().put("FT", Name{"Btn"});
    Obj drawing = document->createStream("BT /Helv 90 Tf 10 10 Td (X) Tj ET"); // the page may define the font /Helv
    widget.obj().put("AP", NewDict()).put("N", NewDict()).put("Agreed", drawing);
    widget.field().setOn(true);
    widget.field().refreshAppearance();
    EXPECT_FALSE(drawing.find("Resources"));
}

// The regenerated appearance must keep the name of the state. Otherwise, all radio buttons of such a form would have
// the same value.
TEST(Field, generatedAppearanceKeepsTheStateName)
{
    const auto document = newDocument();
    Annot widget = addWidget(*document);
    widget.obj().put("FT", Name{"Btn"});
    widget.obj().put("AP", NewDict()).put("N", NewDict()).put("agreed", Name{"null"});
    widget.field().refreshAppearance();
    EXPECT_TRUE(widget.obj().find("AP").find("N").find("agreed").isStream());
    EXPECT_FALSE(widget.field().isOn());
}

// Viewers that find a /V in the widget, or in a nameless field between the widget and the named field, would keep
// showing that value.
TEST(Field, newValueReplacesOldValuesInChildNodes)
{
    for (const char* const kind : {"Tx", "Ch"}) {
        const auto document = newDocument();
        Obj top = document->createObject(NewDict());
        top.put("FT", Name{kind});
        top.put("T", QStringLiteral("total"));
        Obj group = document->createObject(NewDict());
        top.put("Kids", NewArray()).append(group);
        group.put("Parent", top);
        group.put("Kids", NewArray());
        group.put("V", QStringLiteral("old"));
        Annot widget = addWidget(*document, group);
        EXPECT_EQ(widget.field().text(), "old");
        widget.obj().put("V", QStringLiteral("old"));
        widget.field().setText("new");
        widget.field().refreshAppearance();
        EXPECT_EQ(widget.field().text(), "new");
        EXPECT_FALSE(widget.obj().find("V"));
        EXPECT_FALSE(group.find("V"));
        EXPECT_EQ(top.find("V").asText(), "new");
    }
}

TEST(Field, choiceStoresTheExportValueAndShowsTheDisplayText)
{
    const auto document = newDocument();
    Annot widget = addWidget(*document);
    widget.obj().put("FT", Name{"Ch"});
    Obj options = widget.obj().put("Opt", NewArray());
    options.append(QStringLiteral("plain"));
    const QByteArray inUtf16("\xFE\xFF\0A\0T", 6);
    Obj pair = options.append(NewArray());
    pair.append(inUtf16);
    pair.append(QStringLiteral("Österreich"));

    Field field = widget.field();
    EXPECT_EQ(field.options(), (std::vector<QString>{"plain", "Österreich"}));
    field.setText("Österreich");
    EXPECT_EQ(widget.obj().find("V").asBytes(), inUtf16);
    EXPECT_EQ(field.text(), "Österreich");
}

TEST(Field, fieldAppearanceDoesNotDependOnThePageRotation)
{
    for (const char* const text : {"HHHH", "HHHH Ж"}) {
        const auto document = newDocument();
        Annot widget = addWidget(*document);
        widget.obj().put("FT", Name{"Tx"});
        widget.obj().put("T", QStringLiteral("text"));
        const auto draw = [&] {
            widget.field().refreshAppearance();
            return pixels(document->page(1));
        };
        const auto empty = draw();
        widget.field().setText(text);
        const auto upright = draw();
        EXPECT_NE(upright, empty);

        document->page(1).setRotation(PageRotation::Clockwise90);
        EXPECT_EQ(draw(), upright) << text;
        qpdf::expectValid(document->saveToBuffer());
    }
}

TEST(Field, allCharactersOfAnOverlongWordAreVisible)
{
    for (const auto& [letter, font] : {std::pair("a", "Helv"), {"a", "TimesNewRoman"}, {"Ж", "Helv"}}) {
        const auto document = newDocument();
        Annot widget = addWidget(*document);
        widget.obj().put("FT", Name{"Tx"});
        widget.obj().put("T", QStringLiteral("text"));
        widget.obj().put("Ff", 1 << 12); // multiline
        widget.obj().put("DA", QByteArray("/") + font + " 12 Tf");
        const QString text = QString(letter).repeated(35);
        const auto draw = [&](int place, const QString& other) {
            widget.field().setText(QString(text).replace(place, 1, other));
            widget.field().refreshAppearance();
            return pixels(document->page(1));
        };
        for (int i = 0; i < text.size(); ++i)
            EXPECT_NE(draw(i, "A"), draw(i, "B")) << letter << ' ' << font << ' ' << i;
    }
}

// Some scripts have taller ascenders and deeper descenders than English.
TEST(Field, tallScriptsAreNotClippedInAField)
{
    for (const char* const text : {"ที่นี่", "Ể", "ស្ត្រី", "မြန်မာ"}) {
        const auto document = newDocument();
        Annot widget = addWidget(*document);
        widget.setBounds({5, 40, 95, 60});
        widget.setBorderWidth(1);
        widget.obj().put("FT", Name{"Tx"});
        widget.obj().put("T", QStringLiteral("text"));
        widget.field().setText(QString::fromUtf8(text));
        widget.field().refreshAppearance();
        const std::vector<uchar> drawn = pixels(document->page(1));
        for (const int edge : {40, 59}) {
            const auto row = std::span(drawn).subspan(std::size_t(edge * size) * 4, std::size_t(size) * 4);
            EXPECT_EQ(std::ranges::count(row, 0xFF), row.size()) << text << ' ' << edge;
        }
    }
}

// Some files contain a field that is its own parent, with other fields as its children.
TEST(Field, fieldThatIsItsOwnParentCanBeFilledIn)
{
    const auto document = newDocument();
    Annot upper = addWidget(*document);
    upper.obj().put("FT", Name{"Tx"});
    upper.obj().put("T", QStringLiteral("upper"));
    upper.obj().put("Parent", upper.obj());
    upper.obj().put("V", QStringLiteral("Jane"));
    upper.obj().put("Kids", NewArray());
    Annot lower = addWidget(*document, upper.obj());
    lower.obj().put("T", QStringLiteral("lower"));
    EXPECT_NO_THROW(pixels(document->page(1)));
    EXPECT_EQ(lower.field().name(), "upper.lower");
    EXPECT_EQ(lower.field().text(), "");
    lower.field().setText("Joan");
    lower.field().refreshAppearance();
    EXPECT_TRUE(lower.appearance().streamData().contains("Joan"));
    EXPECT_EQ(upper.field().text(), "Jane");
}

TEST(Field, pageWithCyclicFieldParentsIsDrawn)
{
    const auto document = newDocument();
    Annot one = addWidget(*document);
    one.obj().put("Kids", NewArray());
    one.obj().put("Parent", addWidget(*document, one.obj()).obj());
    EXPECT_NO_THROW(pixels(document->page(1)));
}

TEST(Field, pageWithAnInvalidCheckBoxStateIsDrawn)
{
    const auto document = newDocument();
    Annot box = addWidget(*document);
    box.obj().put("FT", Name{"Btn"});
    box.obj().put("T", QStringLiteral("agreed"));
    box.obj().put("AP", NewDict()).put("N", NewDict()).put("Yes", redSquare(*document));
    box.obj().put("AS", QByteArray("Yes"));
    EXPECT_NO_THROW(pixels(document->page(1)));
}

// Neither the field nor its widget has a /T.
TEST(Field, fieldWithoutANameCanBeFilledIn)
{
    const auto document = newDocument();
    Obj top = document->createObject(NewDict());
    top.put("FT", Name{"Tx"});
    top.put("Kids", NewArray());
    Annot widget = addWidget(*document, top);
    widget.setAppearance(redSquare(*document));
    EXPECT_EQ(pixel(document->page(1), 50, 50), red);
    widget.field().setText("HHHH");
    widget.field().refreshAppearance();
    EXPECT_NE(pixels(document->page(1)), pixels(document->page(1), false));
    const auto saved = PDFDoc::open(document->saveToBuffer());
    const Obj place = saved->page(1).annot(0).obj();
    EXPECT_EQ(place.find("Parent").find("V").asText(), "HHHH");
    EXPECT_FALSE(place.find("T"));
    EXPECT_FALSE(place.find("Parent").find("T"));

    top.put("Parent", 1); // not a field
    EXPECT_NO_THROW(pixels(document->page(1)));
}

// Programs that copy pages may leave the original page in the /P of their fields.
TEST(Field, pageOfAWidgetIsFoundDespiteAWrongReference)
{
    const auto document = newDocument();
    document->appendPage(document->createPage({0, 0, 100, 100}));
    Annot widget = document->createAnnot(AnnotType::Widget, {10, 10, 90, 30});
    document->page(2).appendAnnot(widget);
    widget.obj().put("P", document->page(1).obj());
    EXPECT_EQ(widget.field().affectedWidgets().front().second.number(), 2);
}

// Optimized files share one appearance stream between fields that look the same.
TEST(Field, fieldsThatShareAnAppearanceAreFilledInSeparately)
{
    const auto document = newDocument();
    std::vector<Annot> widgets;
    for (const char* const name : {"first", "second"}) {
        Annot widget = widgets.emplace_back(addWidget(*document));
        widget.obj().put("FT", Name{"Tx"});
        widget.obj().put("T", QString::fromLatin1(name));
        widget.field().setText("old");
    }
    widgets[0].field().refreshAppearance();
    widgets[1].setAppearance(widgets[0].appearance());
    widgets[0].field().setText("new");
    widgets[0].field().refreshAppearance();
    EXPECT_TRUE(widgets[0].appearance().streamData().contains("(new)"));
    EXPECT_TRUE(widgets[1].appearance().streamData().contains("(old)"));
}

TEST(Field, listsMarkTheSelectedOption)
{
    const auto document = newDocument();
    Annot widget = addWidget(*document);
    widget.obj().put("T", QStringLiteral("list"));
    widget.obj().put("FT", Name{"Ch"});
    Obj options = widget.obj().put("Opt", NewArray());
    for (int i = 0; i < 20; ++i)
        options.append(QStringLiteral("Ж %1").arg(i));
    const Page page = document->page(1);
    constexpr int firstLine = 86;
    constexpr int lastLine = 12;
    for (const auto& [text, y] : {std::pair("Ж 0", firstLine), std::pair("Ж 17", lastLine)}) {
        widget.field().setText(text);
        widget.field().refreshAppearance();
        EXPECT_NE(pixel(page, 80, y), white) << text;
        EXPECT_EQ(pixel(page, 80, firstLine + lastLine - y), white) << text;
    }
    qpdf::expectValid(document->saveToBuffer());
}

TEST(Field, passwordsAreNotSaved)
{
    const auto document = newDocument();
    Annot widget = addWidget(*document);
    widget.obj().put("FT", Name{"Tx"});
    widget.obj().put("T", QStringLiteral("password"));
    widget.obj().put("Ff", 1 << 13);
    widget.field().refreshAppearance();
    const auto empty = pixels(document->page(1));
    widget.field().setText("secret");
    widget.field().refreshAppearance();
    EXPECT_EQ(widget.field().text(), "secret");
    EXPECT_NE(pixels(document->page(1)), empty);

    const auto saved = PDFDoc::open(document->saveToBuffer());
    EXPECT_EQ(saved->page(1).annot(0).field().text(), "");
    EXPECT_EQ(pixels(saved->page(1)), empty);
    EXPECT_FALSE(saved->page(1).annot(0).appearance().streamData().contains('*')) << "other readers show it";
}
