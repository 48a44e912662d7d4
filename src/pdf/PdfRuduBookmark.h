#pragma once

#include <document/DataBookmark.h>
#include <engine/Outline.h>
#include <pdf/PdfRuduObjectBase.h>
#include <pdf/Published.h>

class PdfRuduDocument;

// An entry of the outline in the file. The document has one object for each entry, so they are the same as long as
// somebody holds them.
class PdfRuduBookmark : public PdfRuduObjectBase, public virtual IPdfBookmark {
public:
    using Values = std::shared_ptr<const DataBookmark>;

    // What the file says, while the engine is held. Null for an entry that neither leads to a page nor has others
    // below.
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
    void update(const DataBookmark& data); // title and page, while the engine is held
    void setIndex(int index);

private:
    Published<const DataBookmark> _values;
};
