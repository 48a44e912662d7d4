#pragma once

#include <document/IPdfObject.h>
#include <geometry/Matrix2D.h>

// Base class of the records of page elements. A record is a plain data object that describes a new element, contains
// new values for an existing one, or keeps a copy of one. Changing a record does not change a document. Records are not
// thread-safe.
class DataPageElementBase : public virtual IPdfElement {
public:
    // Creates a record of an annotation or a viewport. Throws for other elements. `deepCopy` also copies the content of
    // an annotation's appearance.
    static std::shared_ptr<DataPageElementBase> createFrom(
        const std::shared_ptr<IPdfElement>& element, bool deepCopy = false);
    // Creates a record for a new element with the same values, but with an id of its own.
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
