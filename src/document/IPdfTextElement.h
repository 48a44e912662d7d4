#pragma once

#include <document/IPdfObject.h>
#include <geometry/Line2D.h>
#include <geometry/TextQuad2D.h>

class TextSelectionArgs;

// A node of a page's text tree, from the whole page down to a character. The tree is immutable, so any thread can read
// it.
class IPdfTextElement : public virtual IPdfElement {
public:
    virtual TextElementType type() const = 0;
    virtual TextQuad2D quad() const = 0;
    virtual Point2D caretStart() const = 0;
    virtual Point2D caretEnd() const = 0;
    virtual QString toString() const = 0; // in reading order, with spaces and line breaks

    // Returns the node of type `granularity` at the point, or null if there is none.
    virtual std::shared_ptr<const IPdfTextElement> findElementAt(
        const Point2D& point, TextElementType granularity, double tolerance = 0.5) const = 0;
    // Returns the node of type `granularity` that is nearest to the point.
    virtual std::shared_ptr<const IPdfTextElement> findNearestElement(
        const Point2D& point, TextElementType granularity, double tolerance = 0.5) const = 0;

    // Returns the text that a drag along this line selects: nodes of type `mode`. The first and the last node are cut
    // at a boundary between nodes of type `granularity`, for example between two words of a line.
    virtual TextSelectionArgs createSelection(
        const Line2D& selectionLine, TextElementType mode, TextElementType granularity) const = 0;
    virtual TextSelectionArgs selectSingle(const Line2D& selectionLine, TextElementType granularity) const = 0;
    // Despite its name, returns true if a selection along this line runs forward: in reading direction if only one line
    // of text is selected (`asSingular`), otherwise down to the next lines.
    virtual bool isOpposing(const Line2D& selectionLine, bool asSingular) const = 0;
};
