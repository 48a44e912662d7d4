#pragma once

#include <QImage>

// The picture as if seen through frosted glass: `deviation` is that of the Gaussian curve, in pixels. What lies beyond
// an edge counts as looking like the edge. Only for formats with one byte for each channel.
QImage blurred(QImage image, double deviation);
