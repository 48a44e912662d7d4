#pragma once

#include <document/TextSelectionArgs.h>

// Collects the text between the two ends of a drag, wherever they lie, in reading order.
TextSelectionArgs selectText(std::shared_ptr<const DocumentTextElement> root, const Line2D& selectionLine,
    TextElementType mode, TextElementType granularity);

// Where a drag is on the text of its page. Past the lower edge of the page lies all that follows, past the upper one
// all that comes before.
Point2D placeOnText(const IPdfTextElement& text, const Point2D& point);
