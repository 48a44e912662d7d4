#pragma once

#include <document/DataPageElementBase.h>
#include <document/IPdfViewport.h>

class DataViewport : public DataPageElementBase, public virtual IPdfViewport {
public:
    static std::shared_ptr<DataViewport> createFrom(const std::shared_ptr<IPdfViewport>& viewport);
    // Creates a record for a new viewport with the same values, but with an id of its own.
    static std::shared_ptr<DataViewport> createCopy(const std::shared_ptr<IPdfViewport>& viewport);
    // Creates the default viewport of a page, which covers all of it at a scale of 1:1, in millimeters or inches.
    static std::shared_ptr<DataViewport> createFrom(const std::shared_ptr<IPdfPage>& page, bool isMetric);
    // Returns the viewport whose scale applies to an area, or null. As in other programs, this is the last viewport
    // that contains the area and has a scale. Geospatial viewports of maps may have none.
    static std::shared_ptr<IPdfViewport> findRegion(
        const std::vector<std::shared_ptr<IPdfViewport>>& viewports, const Rectangle2D& area);
    // Returns the scale of the viewport that `findRegion` returns, or null.
    static std::shared_ptr<const IPdfMeasure> findScale(
        const std::vector<std::shared_ptr<IPdfViewport>>& viewports, const Rectangle2D& area);

    PdfObjectType objectType() const final { return PdfObjectType::Viewport; }
    QString id() const final { return _id; }
    std::shared_ptr<const IPdfMeasure> measurement() const final { return _measurement; }
    QString name() const final { return _name; }

    void setId(QString id) { _id = std::move(id); }
    void setMeasurement(std::shared_ptr<const IPdfMeasure> measure) { _measurement = std::move(measure); }
    void setName(QString name) { _name = std::move(name); }

private:
    QString _id;
    std::shared_ptr<const IPdfMeasure> _measurement;
    QString _name;
};
