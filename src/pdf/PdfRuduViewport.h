#pragma once

#include <document/IPdfViewport.h>
#include <pdf/PdfRuduElementBase.h>

// A viewport in a file: an area of a page, usually with a scale.
class PdfRuduViewport : public PdfRuduElementBase, public virtual IPdfViewport {
public:
    PdfRuduViewport(const rudu::Obj& dictionary, std::shared_ptr<PdfRuduPage> page, int index);

    PdfObjectType objectType() const final { return PdfObjectType::Viewport; }
    Rectangle2D bounds() const final { return _values.get()->bounds; }
    QString id() const final { return _values.get()->id; }
    std::shared_ptr<const IPdfMeasure> measurement() const final { return _values.get()->measurement; }
    QString name() const final { return _values.get()->name; }

    // These require an EngineLock.
    void updateBounds(const Rectangle2D& bounds) override;
    void transform(const Matrix2D& matrix) override;
    void update(const std::shared_ptr<DataPageElementBase>& record) override;

private:
    struct Values {
        Rectangle2D bounds;
        QString id;
        std::shared_ptr<const IPdfMeasure> measurement;
        QString name;
    };
    void refresh();

    Published<const Values> _values;
};
