#pragma once

#include <document/TextSelectionArgs.h>

// Collects the text between the two ends of a drag, wherever they lie, in reading order.
TextSelectionArgs selectText(std::shared_ptr<const DocumentTextElement> root, const Line2D& selectionLine,
    TextElementType mode, TextElementType granularity);
