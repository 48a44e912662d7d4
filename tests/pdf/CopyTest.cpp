#include "PdfFixture.h"

#include <document/DataAnnotationBase.h>
#include <document/SearchQueries.h>
#include <engine/ElementBuilder.h>
#include <engine/ElementWriter.h>
#include <pdf/PdfRuduPage.h>
#include <support/FakeCanvas.h>
#include <support/Poppler.h>
#include <support/Printing.h>
#include <support/Qpdf.h>
#include <thread>

namespace {

class CopyTest : public PdfTest {
protected:
    // Creates a document with a square annotation by other software. Its appearance contains a nested form XObject,
    // which a record cannot describe.
    std::shared_ptr<PdfRuduDocument> externalDocument(const QString& name) const
    {
        const auto engine = rudu::PDFDoc::open(numberedPdf(1));
        rudu::Element box = rudu::ElementBuilder(*engine).createPath(
            PathGeometry2D(PathFigure2D::createRectangle({0, 0, 50, 100}, true)));
        box.isFilled = true;
        box.state.fillColor = {0, 0.5, 1};
        rudu::ElementWriter inner(*engine);
        inner.write(box);
        rudu::Element nested;
        nested.type = rudu::Element::Type::Form;
        nested.form = inner.finishForm({0, 0, 100, 100});
        rudu::ElementWriter outer(*engine);
        outer.write(nested);
        rudu::Annot square = engine->createAnnot(rudu::AnnotType::Square, {100, 100, 300, 300});
        square.setAppearance(outer.finishForm({0, 0, 100, 100}));
        engine->page(1).appendAnnot(square);
        return open(name, engine->saveToBuffer());
    }
    static void copyFirst(PdfRuduDocument& source, PdfRuduDocument& target)
    {
        const auto record = DataAnnotationBase::createFrom(source.getPage(1)->searchAnnotations({}).at(0), true, true);
        record->setPage(target.getPage(1));
        record->setIndex(-1);
        target.addElements({record});
    }
};

TEST_F(CopyTest, externalAppearancesAreCopiedCompletelyToAnotherDocument)
{
    const auto source = externalDocument(QStringLiteral("source.pdf"));
    const auto target = open(QStringLiteral("target.pdf"), numberedPdf(1));
    copyFirst(*source, *target);
    const QByteArray copied = target->ruduDocument()->saveToBuffer();
    qpdf::expectValid(copied);
    EXPECT_LE(poppler::difference(source->ruduDocument()->saveToBuffer(), copied), 2);
    EXPECT_LT(qRed(poppler::draw(copied).pixel(150, 600)), 20);
}

TEST_F(CopyTest, twoDocumentsCopyFromEachOtherAtOnce)
{
    const auto one = externalDocument(QStringLiteral("one.pdf"));
    const auto two = externalDocument(QStringLiteral("two.pdf"));
    const auto copyOften = [](const auto& source, const auto& target) {
        for (int i = 0; i < 100; ++i)
            copyFirst(*source, *target);
    };
    std::thread there(copyOften, one, two);
    copyOften(two, one);
    there.join();
    EXPECT_EQ(one->getPage(1)->searchAnnotations({}).size(), 101);
    EXPECT_EQ(two->getPage(1)->searchAnnotations({}).size(), 101);
}

} // namespace
