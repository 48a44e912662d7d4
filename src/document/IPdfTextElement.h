#pragma once

#include <document/IPdfObject.h>
#include <geometry/Line2D.h>
#include <geometry/TextQuad2D.h>

class TextSelectionArgs;

// One node of a page's text tree, from the whole page down to a character. The tree never changes, so any thread may
// read it.
class IPdfTextElement : public virtual IPdfElement {
public:
    virtual TextElementType type() const = 0;
    virtual TextQuad2D quad() const = 0;
    virtual Point2D caretStart() const = 0;
    virtual Point2D caretEnd() const = 0;
    virtual QString toString() const = 0; // the text as it is read, with spaces and line breaks

    // The node of that level under the point, or nearest to it; null when there is none.
    virtual std::shared_ptr<const IPdfTextElement> findElementAt(
        const Point2D& point, TextElementType granularity, double tolerance = 0.5) const = 0;
    virtual std::shared_ptr<const IPdfTextElement> findNearestElement(
        const Point2D& point, TextElementType granularity, double tolerance = 0.5) const = 0;

    // The text along a drag: nodes of the level `mode`, cut no finer than `granularity`.
    virtual TextSelectionArgs createSelection(
        const Line2D& selectionLine, TextElementType mode, TextElementType granularity) const = 0;
    virtual TextSelectionArgs selectSingle(const Line2D& selectionLine, TextElementType granularity) const = 0;
    // Whether the line runs against the reading order.
    virtual bool isOpposing(const Line2D& selectionLine, bool asSingular) const = 0;
};
