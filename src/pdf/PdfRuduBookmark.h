#pragma once

#include <document/DataBookmark.h>
#include <engine/Outline.h>
#include <pdf/PdfRuduObjectBase.h>
#include <pdf/Published.h>

class PdfRuduDocument;

// An entry of the outline in the file.
class PdfRuduBookmark : public PdfRuduObjectBase, public virtual IPdfBookmark {
public:
    using Ptr = std::shared_ptr<PdfRuduBookmark>;

    // While the engine is held. Null for a bookmark that leads to no page of the document.
    static Ptr tryCreate(const rudu::Bookmark& bookmark, int index, std::shared_ptr<IPdfBookmark> parent,
        const PdfRuduDocument& document);

    PdfObjectType objectType() const final { return PdfObjectType::Bookmark; }
    std::shared_ptr<IPdfBookmark> parent() const final { return _values.get()->parent(); }
    int index() const final { return _values.get()->index(); }
    std::shared_ptr<IPdfPage> targetPage() const final { return _values.get()->targetPage(); }
    PageFitMode fitMode() const final { return _values.get()->fitMode(); }
    double scale() const final { return _values.get()->scale(); }
    Point2D offset() const final { return _values.get()->offset(); }
    QString title() const final { return _values.get()->title(); }

    rudu::Bookmark ruduBookmark() const { return rudu::Bookmark(ruduObject()); }
    void update(const DataBookmark& data); // title and page, while the engine is held

private:
    PdfRuduBookmark(const rudu::Bookmark& bookmark, std::shared_ptr<const DataBookmark> values)
        : PdfRuduObjectBase(bookmark.obj()), _values(std::move(values))
    {
    }

    Published<const DataBookmark> _values;
};
