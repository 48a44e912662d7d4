#include "PdfFixture.h"

#include <document/ElementChangeArgs.h>
#include <document/SearchQueries.h>
#include <pdf/PdfRuduPage.h>
#include <pdf/PdfRuduRasterizer.h>
#include <support/Poppler.h>
#include <support/Qpdf.h>
#include <support/Widgets.h>

namespace {

constexpr int isRadio = 1 << 15;
constexpr int isCombo = 1 << 17;

class FormTest : public PdfTest {
protected:
    template <class T> static std::shared_ptr<T> field(PdfRuduDocument& document, quint32 pageNumber, std::size_t index)
    {
        return std::dynamic_pointer_cast<T>(document.getPage(pageNumber)->searchAnnotations({}).at(index));
    }
};

TEST_F(FormTest, textIsUpdatedInAllWidgetsOfItsField)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(2));
    const rudu::Obj name = addParentField(*engine, "Tx", QStringLiteral("name"));
    addWidget(*engine, 1, {100, 700, 300, 730}, "Tx", {}, 0, name);
    addWidget(*engine, 2, {100, 700, 300, 730}, "Tx", {}, 0, name);
    engine->page(2).setRotation(PageRotation::Clockwise90);
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    const auto textBox = field<IPdfWidgetTextBox>(*document, 2, 0);
    ASSERT_TRUE(textBox);

    std::vector<quint32> announced;
    const auto listen = [&](quint32 pageNumber) {
        return document->getPage(pageNumber)->annotationsChanged.subscribe([&](const auto& page, const auto& args) {
            EXPECT_EQ(args.elements().size(), 1);
            announced.push_back(page->pageNumber());
        });
    };
    const auto subscriptions = std::array{listen(1), listen(2)};
    document->update(textBox, QStringLiteral("Käthe"));
    EXPECT_EQ(textBox->text(), QStringLiteral("Käthe"));
    EXPECT_EQ(field<IPdfWidgetTextBox>(*document, 1, 0)->text(), QStringLiteral("Käthe"));
    EXPECT_EQ(announced, (std::vector<quint32>{1, 2}));
    EXPECT_EQ(document->getPage(2)->rotation(), PageRotation::Clockwise90);

    document->lockEngine()->page(2).setRotation(PageRotation::None);
    const QByteArray saved = document->ruduDocument()->saveToBuffer();
    qpdf::expectValid(saved);
    const QRect box(100, 70, 200, 30);
    const QImage upright = poppler::draw(saved, 1).copy(box);
    EXPECT_EQ(upright, poppler::draw(saved, 2).copy(box));
    EXPECT_NE(upright, poppler::draw(numberedPdf(1)).copy(box)) << "nothing was drawn";
}

// Each text is written to the file that was saved with the previous one, so its subset font is replaced several times.
TEST_F(FormTest, allCharactersAreEmbeddedInASubsetFont)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    rudu::Annot widget = addWidget(*engine, 1, {100, 700, 300, 730}, "Tx", QStringLiteral("name"));
    widget.obj().put("DA", QByteArray("0 g /Helv 20 Tf"));
    widget.obj().put("BS", rudu::NewDict()).put("W", 1);
    QByteArray saved = engine->saveToBuffer();
    for (const char* const letters : {"漢字かな", "漢字한국어", "简体 ไทย", "Жд ∑➜😀𠀋", "שלום", "لغة", "漢字かな"}) {
        const QString text = QString::fromUtf8(letters);
        const auto document = open(QStringLiteral("form.pdf"), saved);
        document->update(field<IPdfWidgetTextBox>(*document, 1, 0), text);
        saved = document->ruduDocument()->saveToBuffer();
        qpdf::expectValid(saved);
        EXPECT_LT(saved.size(), 60'000) << letters;
        EXPECT_EQ(poppler::text(saved), text);
    }
    // Checks that another viewer draws the last text. Its four characters are 20 points wide each, and none of their
    // places may be empty.
    const QImage drawn = poppler::draw(saved);
    for (int i = 0; i < 4; ++i) {
        const QImage letter = drawn.copy(102 + 20 * i, 70, 20, 30);
        QImage empty = letter;
        empty.fill(Qt::white);
        EXPECT_NE(letter, empty) << i;
    }
}

// Combining marks have no width and do not separate letters. A vowel may be drawn before its consonant, or joined with
// it.
TEST_F(FormTest, charactersAreCombinedAndJoined)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    addWidget(*engine, 1, {100, 700, 300, 730}, "Tx", QStringLiteral("name"))
        .obj()
        .put("DA", QByteArray("/Helv 20 Tf"));
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    const auto widthOf = [&](const char* text) {
        document->update(field<IPdfWidgetTextBox>(*document, 1, 0), QString::fromUtf8(text));
        const QImage drawn = poppler::draw(document->ruduDocument()->saveToBuffer()).copy(102, 72, 190, 26);
        int width = drawn.width();
        while (width > 0 && drawn.copy(width - 1, 0, 1, 26) == drawn.copy(189, 0, 1, 26))
            --width;
        return width;
    };
    EXPECT_NEAR(widthOf("العَرَبِيَّة"), widthOf("العربية"), 1);
    EXPECT_LT(widthOf("क्ष"), 0.8 * widthOf("कष"));
    EXPECT_NEAR(widthOf("co\u00ADop"), widthOf("coop"), 1);
    EXPECT_NEAR(widthOf("葛\U000E0100城"), widthOf("葛城"), 1);
    EXPECT_NEAR(widthOf("u\u0308 \u1112\u1161\u11AB"), widthOf("ü 한"), 1);
}

// Only the Symbol font contains these characters, and it cannot be subset.
TEST_F(FormTest, charactersOfTheSymbolFontAreDrawn)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    addWidget(*engine, 1, {100, 700, 300, 730}, "Tx", QStringLiteral("name"));
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    const QImage before = poppler::draw(document->ruduDocument()->saveToBuffer());
    document->update(field<IPdfWidgetTextBox>(*document, 1, 0), QStringLiteral("\uF8EE\uF8F0"));
    EXPECT_NE(poppler::draw(document->ruduDocument()->saveToBuffer()), before);
}

// PDF/A requires embedded fonts for all text, even for Helvetica.
TEST_F(FormTest, fontsAreEmbeddedInPdfAForms)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    addWidget(*engine, 1, {100, 700, 300, 730}, "Tx", QStringLiteral("name"));
    engine->catalog().put("OutputIntents", rudu::NewArray()).append(rudu::NewDict()).put("S", rudu::Name{"GTS_PDFA1"});
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    for (const char* const text : {"Anna", ""}) {
        document->update(field<IPdfWidgetTextBox>(*document, 1, 0), QString(text));
        const QByteArray saved = document->ruduDocument()->saveToBuffer();
        EXPECT_EQ(poppler::text(saved), text);
        EXPECT_FALSE(saved.contains("/Type1")) << "type of the fonts that are not embedded";
    }
}

// Other programs only change the values, and expect the viewer to regenerate the appearances.
TEST_F(FormTest, outdatedAppearancesAreRegenerated)
{
    // The value can be in the widget itself, or in a parent field that has several widgets.
    for (const bool isInParent : {false, true}) {
        const auto engine = rudu::PDFDoc::open(numberedPdf(1));
        rudu::Obj field = isInParent ? addParentField(*engine, "Tx", QStringLiteral("sum")) : rudu::Obj();
        rudu::Annot widget = addWidget(*engine, 1, {100, 700, 300, 730}, "Tx", QStringLiteral("sum"), 0, field);
        if (!isInParent)
            field = widget.obj();
        widget.field().setText(QStringLiteral("0.00"));
        widget.field().refreshAppearance();
        field.put("V", QStringLiteral("1250.00"));
        engine->catalog().find("AcroForm").put("NeedAppearances", true);
        const QByteArray filledIn = engine->saveToBuffer();

        const auto merged = rudu::PDFDoc::create();
        merged->appendPage(merged->importPages(*rudu::PDFDoc::open(filledIn), {1}, false).front());
        EXPECT_EQ(poppler::text(merged->saveToBuffer()), QStringLiteral("1250.00"));
        const auto document = open(QStringLiteral("form.pdf"), filledIn);
        const QByteArray shown = await(document->renderThumbnail(1, 600, 800, {}));
        document->flattenAnnotations({1}, true);
        EXPECT_EQ(poppler::text(document->ruduDocument()->saveToBuffer()), QStringLiteral("1250.00"));
        EXPECT_EQ(await(document->renderThumbnail(1, 600, 800, {})), shown);
    }
}

// Some programs store a long text as a stream, and the same text as rich text in /RV.
TEST_F(FormTest, textInAStreamCanBeEdited)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    rudu::Obj story = addWidget(*engine, 1, {100, 700, 300, 730}, "Tx", QStringLiteral("story")).obj();
    story.put("V", engine->createStream("Once upon"));
    story.put("RV", engine->createStream("<p>Once upon</p>"));
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    const auto box = field<IPdfWidgetTextBox>(*document, 1, 0);
    document->update(box, box->text() + QStringLiteral(" a time"));
    const QByteArray saved = document->ruduDocument()->saveToBuffer();
    EXPECT_EQ(poppler::text(saved), QStringLiteral("Once upon a time"));
    EXPECT_FALSE(rudu::PDFDoc::open(saved)->fields().front().widget().obj().find("RV"));
}

// If the form sets /NeedAppearances, other viewers regenerate the fields, and omit characters that the font lacks. A
// font without an /Encoding only has the characters of English texts.
TEST_F(FormTest, otherViewersShowAllCharactersDespiteNeedAppearances)
{
    for (const QString& name : {QStringLiteral("Wałęsa"), QStringLiteral("Müller")}) {
        const auto engine = rudu::PDFDoc::open(numberedPdf(1));
        addWidget(*engine, 1, {100, 700, 300, 730}, "Tx", QStringLiteral("city")).obj().put("V", QByteArray("Gdansk"));
        addWidget(*engine, 1, {100, 600, 300, 630}, "Tx", QStringLiteral("name"));
        rudu::Obj form = engine->catalog().find("AcroForm");
        form.put("NeedAppearances", true);
        rudu::Obj fonts = form.put("DR", rudu::NewDict()).put("Font", rudu::NewDict());
        rudu::Obj font = fonts.put("Helv", rudu::NewDict());
        font.put("Type", rudu::Name{"Font"});
        font.put("Subtype", rudu::Name{"Type1"});
        font.put("BaseFont", rudu::Name{"Helvetica"});
        const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
        document->update(field<IPdfWidgetTextBox>(*document, 1, 1), name);
        const QByteArray saved = document->ruduDocument()->saveToBuffer();
        qpdf::expectValid(saved);
        EXPECT_EQ(poppler::text(saved), QStringLiteral("Gdansk ") + name);
    }
}

// Some programs name the states of a check box, but write no appearance for them.
TEST_F(FormTest, checkMarksWithoutAnAppearanceAreDrawn)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    rudu::Obj box = addWidget(*engine, 1, {100, 600, 200, 700}, "Btn", QStringLiteral("agreed")).obj();
    rudu::Obj states = box.put("AP", rudu::NewDict()).put("N", rudu::NewDict());
    states.put("Yes", rudu::Name{"null"});
    states.put("Off", rudu::Name{"null"});
    engine->catalog().find("AcroForm").put("NeedAppearances", true);
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    const auto draw = [&] {
        return std::pair(
            await(document->renderThumbnail(1, 600, 800, {})), poppler::draw(document->ruduDocument()->saveToBuffer()));
    };
    const auto before = draw();
    document->update(field<IPdfWidgetCheckBox>(*document, 1, 0), true);
    const auto after = draw();
    EXPECT_NE(after.first, before.first);
    EXPECT_NE(after.second, before.second);
}

// Some forms set /NeedAppearances and contain appearances for check boxes, but not for push buttons. Other viewers
// would then regenerate the check marks as well, and some of them have no font for these.
TEST_F(FormTest, otherViewersShowTheCheckMarksOfTheForm)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    rudu::Obj box = addWidget(*engine, 1, {100, 600, 200, 700}, "Btn", QStringLiteral("agreed")).obj();
    rudu::Obj states = box.put("AP", rudu::NewDict()).put("N", rudu::NewDict());
    for (const char* const state : {"Yes", "Off"}) {
        rudu::Obj drawing = states.put(state, engine->createStream(*state == 'Y' ? "0 0 100 100 re f" : ""));
        drawing.put("Subtype", rudu::Name{"Form"});
        drawing.put("BBox", Rectangle2D(0, 0, 100, 100));
    }
    constexpr int isPushButton = 1 << 16;
    addWidget(*engine, 1, {100, 400, 200, 500}, "Btn", QStringLiteral("send"), isPushButton);
    engine->catalog().find("AcroForm").put("NeedAppearances", true);
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    document->update(field<IPdfWidgetCheckBox>(*document, 1, 0), true);
    EXPECT_EQ(poppler::draw(document->ruduDocument()->saveToBuffer()).pixelColor(110, 110), QColor(Qt::black));
    for (const rudu::Field& field : document->ruduDocument()->fields())
        EXPECT_TRUE(field.widget().appearance()) << field.name().toStdString();
}

TEST_F(FormTest, xfaFormIsRemovedUnlessItIsRequired)
{
    for (const bool isNeeded : {false, true}) {
        const auto engine = rudu::PDFDoc::open(numberedPdf(1));
        addWidget(*engine, 1, {100, 700, 300, 730}, "Tx", QStringLiteral("name"));
        engine->catalog().find("AcroForm").put("XFA", engine->createStream("<xdp/>"));
        engine->catalog().put("NeedsRendering", isNeeded);
        const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
        document->update(field<IPdfWidgetTextBox>(*document, 1, 0), QStringLiteral("Jane"));
        EXPECT_EQ(bool(document->ruduDocument()->catalog().find("AcroForm").find("XFA")), isNeeded);
    }
}

TEST_F(FormTest, radioButtonDeselectsTheOthers)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    const rudu::Obj colour = addParentField(*engine, "Btn", QStringLiteral("colour"), isRadio);
    for (const char* const state : {"red", "blue"}) {
        rudu::Annot widget = addWidget(*engine, 1, {100, 700, 120, 720}, "Btn", {}, isRadio, colour);
        rudu::Obj states = widget.obj().put("AP", rudu::NewDict()).put("N", rudu::NewDict());
        for (const char* const name : {state, "Off"})
            states.put(name, engine->createStream("0 0 20 20 re f")).put("BBox", Rectangle2D(0, 0, 20, 20));
    }
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    const auto red = field<IPdfWidgetRadioButton>(*document, 1, 0);
    const auto blue = field<IPdfWidgetRadioButton>(*document, 1, 1);
    document->update(red, true);
    document->update(blue, true);
    EXPECT_FALSE(red->isSelected());
    EXPECT_TRUE(blue->isSelected());
    EXPECT_EQ(blue->optionName(), "blue");
    document->update(blue, false);
    EXPECT_FALSE(blue->isSelected());
}

TEST_F(FormTest, checkBoxesAndComboBoxesAreSet)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    addWidget(*engine, 1, {100, 700, 120, 720}, "Btn", QStringLiteral("agreed"));
    rudu::Annot size = addWidget(*engine, 1, {100, 600, 200, 630}, "Ch", QStringLiteral("size"), isCombo);
    rudu::Obj options = size.obj().put("Opt", rudu::NewArray());
    options.append(QStringLiteral("small"));
    options.append(QStringLiteral("large"));
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    const auto agreed = field<IPdfWidgetCheckBox>(*document, 1, 0);
    const auto choice = field<IPdfWidgetComboBox>(*document, 1, 1);
    document->update(agreed, true);
    document->update(choice, {QStringLiteral("large")});

    const auto reopened = open(QStringLiteral("copy.pdf"), document->ruduDocument()->saveToBuffer());
    EXPECT_TRUE(field<IPdfWidgetCheckBox>(*reopened, 1, 0)->isChecked());
    EXPECT_EQ(field<IPdfWidgetComboBox>(*reopened, 1, 1)->selected(), std::vector{QStringLiteral("large")});
    EXPECT_THROW(reopened->update(choice, {QStringLiteral("small")}), Error) << "the field is another document's";
}

TEST_F(FormTest, onlyFieldsThatCanBeFilledInAreHighlighted)
{
    constexpr int isReadOnly = 1;
    struct Case {
        const char* type;
        int flags;
        bool isSigned;
        bool isHighlighted;
    };
    for (const Case& c : {Case{"Tx", 0, false, true}, Case{"Tx", isReadOnly, false, false}, Case{"Sig", 0, false, true},
             Case{"Sig", 0, true, false}}) {
        const auto engine = rudu::PDFDoc::open(numberedPdf(1));
        rudu::Obj field = addWidget(*engine, 1, {0, 0, 100, 30}, c.type, QStringLiteral("field"), c.flags).obj();
        if (c.isSigned)
            field.put("V", rudu::NewDict());
        const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
        PdfRuduRasterizer rasterizer(1);
        const auto draw = [&](bool highlightForms) {
            return await(rasterizer.rasterize(document->getPage(1), {0, 0, 100, 30}, 1, true, highlightForms, {})).data;
        };
        EXPECT_EQ(draw(true) != draw(false), c.isHighlighted) << c.type << c.flags << c.isSigned;
    }
}

TEST_F(FormTest, severalOptionsAreSelectedAndDeselected)
{
    constexpr int isMultiSelect = 1 << 21;
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    rudu::Annot list = addWidget(*engine, 1, {100, 600, 200, 700}, "Ch", QStringLiteral("sizes"), isMultiSelect);
    rudu::Obj options = list.obj().put("Opt", rudu::NewArray());
    for (const char* const option : {"S", "M", "L", "XL"})
        options.append(QString(option));
    const auto document = open(QStringLiteral("form.pdf"), engine->saveToBuffer());
    const auto sizes = field<IPdfWidgetComboBox>(*document, 1, 0);

    struct Row {
        std::vector<QString> selected;
        std::optional<std::vector<double>> places; // the /I entry, which is only written for several options
    };
    for (const Row& row :
        {Row{{"M", "XL"}, {{1, 3}}}, Row{{"S", "M", "L"}, {{0, 1, 2}}}, Row{{"L"}, {}}, Row{{}, {}}}) {
        document->update(sizes, row.selected);
        EXPECT_EQ(sizes->selected(), row.selected);
        const auto reopened = open(QStringLiteral("copy.pdf"), document->ruduDocument()->saveToBuffer());
        EXPECT_EQ(field<IPdfWidgetComboBox>(*reopened, 1, 0)->selected(), row.selected);
        EXPECT_EQ(reopened->ruduDocument()->page(1).annot(0).obj().find("I").asNumbers(), row.places);
    }
}

} // namespace
