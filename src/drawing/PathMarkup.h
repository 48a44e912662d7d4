#pragma once

#include <geometry/PathGeometry2D.h>

// Parses SVG path data with an optional fill rule (F0 or F1) in front. Throws a FormatError that contains the position
// of a syntax error.
PathGeometry2D parsePathMarkup(QStringView data);
