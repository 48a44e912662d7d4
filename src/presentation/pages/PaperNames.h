#pragma once

#include <geometry/PaperSize.h>

QString nameOf(PageType type);
// "A4 - 8.3 x 11.7 in", or in millimetres.
QString nameOf(const PaperSize& size, bool isMetric);
