#pragma once

#include <document/DocumentTextElement.h>
#include <geometry/PathGeometry2D.h>

// The selected text of a page: nodes of type `mode` in reading order. The first and the last one are cut at the ends of
// the drag.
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
    // The smallest unit of text that is selected as a whole, such as words.
    TextElementType granularity() const { return _granularity; }
    // The line from the start to the end of the drag, moved to the carets of the text. The selection handles are at its
    // ends.
    const Line2D& correctedLine() const { return _correctedLine; }
    const Elements& elements() const { return _elements; }

    bool isEmpty() const { return !bounds().hasDimensions(); }
    Rectangle2D bounds() const;
    std::vector<TextQuad2D> regions() const; // quads of the elements
    PathGeometry2D createGeometry() const; // to paint the selection
    QString toString() const;

private:
    std::shared_ptr<const DocumentTextElement> _root;
    TextElementType _mode;
    TextElementType _granularity;
    Line2D _correctedLine;
    Elements _elements;
};
