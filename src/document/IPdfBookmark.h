#pragma once

#include <document/IPdfObject.h>
#include <geometry/Point2D.h>

// An entry of the document outline.
class IPdfBookmark : public virtual IPdfObject {
public:
    virtual std::shared_ptr<IPdfBookmark> parent() const = 0; // null at the top level
    virtual int index() const = 0; // among its siblings
    virtual std::shared_ptr<IPdfPage> targetPage() const = 0;
    virtual PageFitMode fitMode() const = 0;
    virtual double scale() const = 0;
    virtual Point2D offset() const = 0; // on the target page
    virtual QString title() const = 0;
};
