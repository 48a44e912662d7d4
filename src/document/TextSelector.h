#pragma once

#include <document/TextSelectionArgs.h>

// Returns the text between the two ends of a drag, in reading order. The ends may lie outside the text.
TextSelectionArgs selectText(std::shared_ptr<const DocumentTextElement> root, const Line2D& selectionLine,
    TextElementType mode, TextElementType granularity);

// Returns the point to which a drag selects text: the start of the text if `point` lies above the page, the end if it
// lies below the page, and otherwise `point` itself.
Point2D clampToText(const IPdfTextElement& text, const Point2D& point);
