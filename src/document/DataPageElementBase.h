#pragma once

#include <document/IPdfObject.h>
#include <geometry/Matrix2D.h>

// A record of an element: a plain object that describes what is to come into a document, carries new values for what is
// there, or holds a copy. Records touch no document and are not meant for several threads at once.
class DataPageElementBase : public virtual IPdfElement {
public:
    // The record of an annotation or a viewport; other kinds are refused. A deep copy takes the drawing along.
    static std::shared_ptr<DataPageElementBase> createFrom(
        const std::shared_ptr<IPdfElement>& element, bool deepCopy = false);
    // The same for something new that looks alike, with an id of its own.
    static std::shared_ptr<DataPageElementBase> createCopy(
        const std::shared_ptr<IPdfElement>& element, bool deepCopy = false);

    PdfObjectState objectState() const final { return PdfObjectState::New; }
    std::shared_ptr<IPdfPage> page() const final { return _page; }
    Rectangle2D bounds() const final { return _bounds; }
    int index() const final { return _index; }

    void setPage(std::shared_ptr<IPdfPage> page) { _page = std::move(page); }
    void setBounds(const Rectangle2D& bounds) { _bounds = bounds; }
    void setIndex(int index) { _index = index; }

    virtual void transform(const Matrix2D& matrix);

protected:
    DataPageElementBase() = default;
    explicit DataPageElementBase(const IPdfElement& source);

private:
    std::shared_ptr<IPdfPage> _page;
    Rectangle2D _bounds;
    int _index = -1;
};
