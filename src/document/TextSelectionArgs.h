#pragma once

#include <document/DocumentTextElement.h>
#include <geometry/PathGeometry2D.h>

// The text that a drag selected on a page: nodes of the level `mode` in reading order, the first and the last one cut
// where the drag began and ended.
class TextSelectionArgs {
public:
    using Elements = std::vector<std::shared_ptr<const DocumentTextElement>>;

    TextSelectionArgs(std::shared_ptr<const DocumentTextElement> root, TextElementType mode,
        TextElementType granularity, const Line2D& correctedLine, Elements elements = {})
        : _root(std::move(root)), _mode(mode), _granularity(granularity), _correctedLine(correctedLine),
          _elements(std::move(elements))
    {
    }

    std::shared_ptr<IPdfPage> page() const { return _root->page(); }
    std::shared_ptr<const IPdfTextElement> root() const { return _root; }
    TextElementType mode() const { return _mode; }
    TextElementType granularity() const { return _granularity; } // nothing was cut finer than that
    // From where the drag began to where it ended, moved onto the carets of the text: the selection's handles.
    const Line2D& correctedLine() const { return _correctedLine; }
    const Elements& elements() const { return _elements; }

    bool isEmpty() const { return !bounds().hasDimensions(); }
    Rectangle2D bounds() const;
    std::vector<TextQuad2D> regions() const; // of the elements
    PathGeometry2D createGeometry() const; // to paint the selection
    QString toString() const;

private:
    std::shared_ptr<const DocumentTextElement> _root;
    TextElementType _mode;
    TextElementType _granularity;
    Line2D _correctedLine;
    Elements _elements;
};
