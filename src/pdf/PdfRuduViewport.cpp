#include <pdf/PdfRuduViewport.h>

#include <document/DataViewport.h>
#include <geometry/Polygon2D.h>
#include <pdf/MeasureWriting.h>

PdfRuduViewport::PdfRuduViewport(const rudu::Obj& dictionary, std::shared_ptr<PdfRuduPage> page, int index)
    : PdfRuduElementBase(dictionary, std::move(page), index)
{
    refresh();
}

void PdfRuduViewport::refresh()
{
    const rudu::Obj& dictionary = ruduObject();
    _values.set(std::make_shared<const Values>(Values{
        dictionary.find("BBox").asRectangle().value_or(Rectangle2D()),
        dictionary.find("NM").asText().value_or(QString()),
        RuduExtensions::getMeasure(dictionary, "Measure"),
        dictionary.find("Name").asText().value_or(QString()),
    }));
}

void PdfRuduViewport::updateBounds(const Rectangle2D& bounds)
{
    rudu::Obj(ruduObject()).put("BBox", bounds);
    refresh();
}

void PdfRuduViewport::transform(const Matrix2D& matrix)
{
    updateBounds(bounds().transform(matrix).bounds());
}

void PdfRuduViewport::update(const std::shared_ptr<DataPageElementBase>& record)
{
    const auto* const viewport = Guard::ensureType<const IPdfViewport>(
        record.get(), QStringLiteral("A viewport takes the values of a viewport."));
    RuduExtensions::write(ruduObject(), *viewport);
    refresh();
}
