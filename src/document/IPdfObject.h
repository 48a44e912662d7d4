#pragma once

#include <document/DocumentEnums.h>
#include <geometry/Rectangle2D.h>

#include <memory>

class IPdfPage;

// Anything that a document holds. Its values are read without waiting for the engine, on any thread.
class IPdfObject {
public:
    virtual ~IPdfObject() = default;

    virtual PdfObjectType objectType() const = 0;
    virtual PdfObjectState objectState() const = 0;
};

// An object placed on a page. Coordinates are the page's: points (1/72 inch), y pointing up.
class IPdfElement : public virtual IPdfObject {
public:
    virtual std::shared_ptr<IPdfPage> page() const = 0; // a record may have none
    virtual Rectangle2D bounds() const = 0;
    virtual int index() const = 0; // among the page's elements of its kind; -1: not placed
};
