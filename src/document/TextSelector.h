#pragma once

#include <document/TextSelectionArgs.h>

// Returns the text between the two ends of a drag, in reading order. The ends may lie outside the text.
TextSelectionArgs selectText(std::shared_ptr<const DocumentTextElement> root, const Line2D& selectionLine,
    TextElementType mode, TextElementType granularity);

// Returns the point of the text to which a drag extends. Below the page, this is the end of its text, and above the
// page the start.
Point2D clampToText(const IPdfTextElement& text, const Point2D& point);
