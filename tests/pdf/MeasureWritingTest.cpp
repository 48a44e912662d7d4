#include "PdfFixture.h"

#include <document/DataMeasure.h>
#include <document/DataViewport.h>
#include <document/DocumentExtensions.h>
#include <pdf/MeasureWriting.h>
#include <pdf/PdfRuduViewport.h>
#include <support/Qpdf.h>

namespace {

class MeasureWritingTest : public PdfTest { };

TEST_F(MeasureWritingTest, viewportsSurviveSaving)
{
    const auto document = documentWithPages(1);
    auto feetAndInches = DataMeasure::createNew(1, LengthUnit::Inches, 2, LengthUnit::Feet, 2);
    const auto inches = std::make_shared<DataNumberFormat>(12, QStringLiteral("µin"), 1);
    inches->setFormat(NumberFormatType::Fraction);
    inches->setIsPrefix(true);
    inches->setPrefix(QStringLiteral("("));
    inches->setSuffix(QStringLiteral(")"));
    feetAndInches->setDistance({feetAndInches->distance().front(), inches});
    feetAndInches->setRatioLabel(QStringLiteral("1 µm = 2 km"));
    DataViewport record;
    record.setBounds({10, 20, 300, 400});
    record.setName(QStringLiteral("Küche"));
    record.setId(QStringLiteral("one"));
    record.setMeasurement(feetAndInches);
    {
        const EngineLock engine = document->lockEngine();
        rudu::Obj page = document->livePage(1)->ruduPage().obj();
        RuduExtensions::write(page.put("VP", rudu::NewArray()).append(rudu::NewDict()), record);
    }
    const QByteArray saved = document->ruduDocument()->saveToBuffer();
    qpdf::expectValid(saved);

    const auto file = rudu::PDFDoc::open(saved);
    const PdfRuduViewport viewport(file->page(1).obj().find("VP").at(0), document->livePage(1), 0);
    EXPECT_EQ(viewport.bounds(), record.bounds());
    EXPECT_EQ(viewport.name(), record.name());
    EXPECT_EQ(viewport.id(), record.id());
    const auto measure = viewport.measurement();
    ASSERT_TRUE(measure);
    EXPECT_EQ(measure->ratioLabel(), QStringLiteral("1 µm = 2 km"));
    EXPECT_EQ(measure->scaleY(), measure->scaleX());
    EXPECT_TRUE(measure->volume().size() == 1 && measure->area().size() == 1);
    const Length line = Length::fromPostScriptPoints(72);
    EXPECT_EQ(convert(*measure, line, MeasureType::Distance), convert(*feetAndInches, line, MeasureType::Distance));
    EXPECT_EQ(convert(*measure, line, MeasureType::Area), convert(*feetAndInches, line, MeasureType::Area));
}

TEST_F(MeasureWritingTest, missingAndInvalidEntriesHaveDefaultValues)
{
    const auto file = rudu::PDFDoc::create();
    rudu::Obj dictionary = file->createObject(rudu::NewDict());
    EXPECT_EQ(RuduExtensions::getMeasure(dictionary, "Measure"), nullptr);
    rudu::Obj entry = dictionary.put("Measure", rudu::NewDict());
    entry.put("D", 5);
    rudu::Obj odd = entry.put("X", rudu::NewArray()).append(rudu::NewDict());
    odd.put("C", QStringLiteral("no number"));
    odd.put("F", rudu::Name{"Z"});
    rudu::Obj tooFine = entry.find("X").append(rudu::NewDict());
    tooFine.put("D", 1e12);
    tooFine.put("F", rudu::Name{"T"});

    const auto measure = RuduExtensions::getMeasure(dictionary, "Measure");
    ASSERT_TRUE(measure && measure->scaleX().size() == 2);
    EXPECT_TRUE(measure->distance().empty());
    EXPECT_TRUE(measure->ratioLabel().isNull());
    const auto& format = *measure->scaleX()[0];
    EXPECT_EQ(format.multiplier(), 1);
    EXPECT_EQ(format.units(), QStringLiteral("mm"));
    EXPECT_EQ(format.precision(), 16);
    EXPECT_EQ(format.format(), NumberFormatType::Decimal);
    EXPECT_EQ(measure->scaleX()[1]->precision(), 1'000'000'000);
    EXPECT_EQ(measure->scaleX()[1]->format(), NumberFormatType::Truncate);
}

TEST_F(MeasureWritingTest, changedViewportIsWrittenAndReadAgain)
{
    const auto document = documentWithPages(1);
    const EngineLock engine = document->lockEngine();
    rudu::Obj dictionary = engine->createObject(rudu::NewDict());
    PdfRuduViewport viewport(dictionary, document->livePage(1), 0);
    const auto record = DataViewport::createFrom(document->getPage(1), true);
    viewport.update(record);
    EXPECT_EQ(viewport.measurement()->ratioLabel(), QStringLiteral("1mm = 1mm"));
    viewport.transform(Matrix2D::createTranslation({5, -5}));
    EXPECT_EQ(viewport.bounds(), record->bounds() + Point2D(5, -5));
    EXPECT_EQ(dictionary.find("BBox").asRectangle(), viewport.bounds());
    record->setMeasurement(nullptr);
    viewport.update(record);
    EXPECT_EQ(viewport.measurement(), nullptr);
}

} // namespace
