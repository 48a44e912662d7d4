#include "PdfFixture.h"

#include <document/DataShapes.h>
#include <document/ElementChangeArgs.h>
#include <document/SearchQueries.h>
#include <pdf/PdfRuduAppearance.h>
#include <pdf/PdfRuduPage.h>
#include <support/FakeCanvas.h>
#include <support/Printing.h>
#include <support/Qpdf.h>
#include <support/Widgets.h>

namespace {

class XfdfTest : public PdfTest {
protected:
    // Opens a new file with three pages and a form field. Files with different names have the same content.
    std::shared_ptr<PdfRuduDocument> copy(const QString& name) const
    {
        const auto engine = rudu::PDFDoc::open(numberedPdf(3));
        addWidget(*engine, 3, {100, 700, 300, 730}, "Tx", QStringLiteral("name"));
        return open(name, engine->saveToBuffer());
    }
    static std::shared_ptr<IPdfAnnotation> addRectangle(PdfRuduDocument& document, const char* comment)
    {
        const auto record = DataRectangle::createNew(
            document.getPage(2), {100, 100, 300, 200}, 4, ColorPalette::red, ColorPalette::transparent);
        record->setContents(QString::fromUtf8(comment));
        record->setAuthor(QStringLiteral("Jane & Käthe"));
        return std::dynamic_pointer_cast<IPdfAnnotation>(document.addElements({record}).at(0));
    }
    static std::shared_ptr<IPdfWidgetTextBox> fieldOf(PdfRuduDocument& document)
    {
        return std::dynamic_pointer_cast<IPdfWidgetTextBox>(document.getPage(3)->searchAnnotations({}).at(0));
    }
};

TEST_F(XfdfTest, annotationsAndFieldValuesAreImported)
{
    const auto source = copy(QStringLiteral("source.pdf"));
    addRectangle(*source, "a <comment>");
    source->update(fieldOf(*source), QStringLiteral("Jane"));
    const QString xfdf = source->exportXfdf(QStringLiteral("source.pdf"));
    EXPECT_TRUE(xfdf.contains(QStringLiteral("href=\"source.pdf\""))) << xfdf.left(300).toStdString();

    const auto target = copy(QStringLiteral("target.pdf"));
    const auto pages = target->getPages();
    const auto field = fieldOf(*target);
    bool isModified = false;
    const auto subscriptions = std::array{target->docModified.subscribe([&] { isModified = true; })};
    target->importXfdf(xfdf.toUtf8());
    EXPECT_TRUE(isModified);
    EXPECT_EQ(target->getPages(), pages) << "the undo history refers to these pages";
    EXPECT_EQ(field->text(), QStringLiteral("Jane"));
    EXPECT_TRUE(pages[1]->hasAnnotations());
    const auto found = pages[1]->searchAnnotations({});
    ASSERT_EQ(found.size(), 2) << "the annotation and its popup";
    EXPECT_EQ(found[0]->type(), PdfAnnotationType::Rectangle);
    EXPECT_EQ(found[0]->contents(), QStringLiteral("a <comment>"));
    EXPECT_EQ(found[0]->bounds(), Rectangle2D(100, 100, 300, 200));
    qpdf::expectValid(target->ruduDocument()->saveToBuffer());
}

TEST_F(XfdfTest, replacedAnnotationsAreFoundByUndo)
{
    const auto document = copy(QStringLiteral("a.pdf"));
    const auto annotation = addRectangle(*document, "old");
    const QString xfdf = document->exportXfdf({}).replace(QStringLiteral("old"), QStringLiteral("new"));
    document->importXfdf(xfdf.toUtf8());
    const auto page = document->getPage(2);
    ASSERT_EQ(page->searchAnnotations({}).size(), 2);
    EXPECT_EQ(page->searchAnnotations({})[0]->contents(), QStringLiteral("new"));
    document->detachElements({annotation}); // as undo does
    EXPECT_TRUE(page->searchAnnotations({}).empty());
}

// Other viewers draw annotations without an appearance in their own way, or not at all.
TEST_F(XfdfTest, missingAppearancesAreGeneratedOnImport)
{
    const auto document = copy(QStringLiteral("a.pdf"));
    const QByteArray xfdf = R"(<xfdf xmlns="http://ns.adobe.com/xfdf/"><annots>
        <square page="1" rect="100,100,300,200" color="#FF0000" width="2" style="cloudy" intensity="2"/>
        <highlight page="1" rect="100,300,200,312" color="#FFFF00" coords="100,312,200,312,100,300,200,300"/>
        <underline page="1" rect="100,300,200,312" color="#FFFF00" coords="100,312,200,312,100,300,200,300"/>
        <text page="1" rect="100,400,124,424" color="#00FF00"/></annots></xfdf>)";
    document->importXfdf(xfdf);
    document->importXfdf(xfdf); // the annotations must be recognized, although drawing them has changed their bounds
    const auto annotations = document->getPage(2)->searchAnnotations({});
    ASSERT_EQ(annotations.size(), 4);
    for (const auto& annotation : annotations)
        EXPECT_TRUE(annotation->appearance()) << int(annotation->type());
    const auto cloud = std::dynamic_pointer_cast<PdfRuduAppearance>(annotations[0]->appearance());
    EXPECT_GT(cloud->readPaths().at(0).data.figures.at(0).segments.size(), 8) << "drawn as a plain rectangle";
}

TEST_F(XfdfTest, invalidXfdfChangesNothing)
{
    const auto document = copy(QStringLiteral("a.pdf"));
    const auto revision = document->ruduDocument()->revision();
    for (const char* const text : {"", "no XML", "<other/>", "<xfdf xmlns=\"http://ns.adobe.com/xfdf/\"><annots>"})
        try {
            document->importXfdf(text);
            ADD_FAILURE() << text;
        } catch (const ArgumentError& error) {
            EXPECT_EQ(error.message(), QStringLiteral("Invalid XFDF."));
            EXPECT_EQ(error.name(), QStringLiteral("content"));
        }
    EXPECT_EQ(document->ruduDocument()->revision(), revision);
}

} // namespace
