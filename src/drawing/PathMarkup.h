#pragma once

#include <geometry/PathGeometry2D.h>

// Reads the path markup of vector graphics: SVG path data, with an optional fill rule (F0 or F1) before it. Throws a
// FormatError that names the place of a mistake.
PathGeometry2D parsePathMarkup(QStringView data);
