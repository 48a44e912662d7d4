#pragma once

#include <context/ITranslation.h>
#include <geometry/PaperSize.h>
#include <presentation/Selection.h>

QString nameOf(PageType type);
// Returns a text such as "A4 - 8.3 x 11.7 in", or with millimeters.
QString nameOf(const PaperSize& size, bool isMetric);

// Creates a selection of page patterns, with their names and icons.
Selection<PageOverlayMode> createPatternSelection(
    std::vector<PageOverlayMode> patterns, const ITranslation& translation);
