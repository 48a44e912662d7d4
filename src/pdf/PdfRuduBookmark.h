#pragma once

#include <document/DataBookmark.h>
#include <engine/Outline.h>
#include <pdf/PdfRuduObjectBase.h>
#include <pdf/Published.h>

class PdfRuduDocument;

// An entry of the document outline in a file. The document returns the same object for an entry as long as there are
// pointers to it.
class PdfRuduBookmark : public PdfRuduObjectBase, public virtual IPdfBookmark {
public:
    using Values = std::shared_ptr<const DataBookmark>;

    // Reads the values from the file, which requires an EngineLock. Returns null for an entry that has neither a target
    // page nor children.
    static Values read(const rudu::Bookmark& bookmark, int index, std::shared_ptr<IPdfBookmark> parent,
        const PdfRuduDocument& document);
    PdfRuduBookmark(const rudu::Bookmark& bookmark, Values values)
        : PdfRuduObjectBase(bookmark.obj()), _values(std::move(values))
    {
    }

    PdfObjectType objectType() const final { return PdfObjectType::Bookmark; }
    std::shared_ptr<IPdfBookmark> parent() const final { return _values.get()->parent(); }
    int index() const final { return _values.get()->index(); }
    std::shared_ptr<IPdfPage> targetPage() const final { return _values.get()->targetPage(); }
    PageFitMode fitMode() const final { return _values.get()->fitMode(); }
    double scale() const final { return _values.get()->scale(); }
    Point2D offset() const final { return _values.get()->offset(); }
    QString title() const final { return _values.get()->title(); }

    rudu::Bookmark ruduBookmark() const { return rudu::Bookmark(ruduObject()); }
    void setValues(Values values) { _values.set(std::move(values)); }
    void update(const DataBookmark& data); // updates the title and the target page; requires an EngineLock
    void setIndex(int index);

private:
    Published<const DataBookmark> _values;
};
