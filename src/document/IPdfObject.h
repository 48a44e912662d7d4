#pragma once

#include <document/DocumentEnums.h>
#include <geometry/Rectangle2D.h>

#include <memory>

class IPdfPage;

// An object of a document. Any thread can read its properties without blocking.
class IPdfObject {
public:
    virtual ~IPdfObject() = default;

    virtual PdfObjectType objectType() const = 0;
    virtual PdfObjectState objectState() const = 0;
};

// An object on a page. Coordinates are in page space, with y pointing up. The unit is 1/72 inch, unless the page has
// another `IPdfPage::resolution`.
class IPdfElement : public virtual IPdfObject {
public:
    virtual std::shared_ptr<IPdfPage> page() const = 0; // may be null for a record
    virtual Rectangle2D bounds() const = 0;
    virtual int index() const = 0; // position among the page's annotations or viewports; -1 if not set
};
