#pragma once

#include <context/ITranslation.h>
#include <geometry/PaperSize.h>
#include <presentation/Selection.h>

QString nameOf(PageType type);
// "A4 - 8.3 x 11.7 in", or in millimetres.
QString nameOf(const PaperSize& size, bool isMetric);

// Lined and squared papers to choose from, by name and icon.
Selection<PageOverlayMode> choiceOf(std::vector<PageOverlayMode> patterns, const ITranslation& translation);
