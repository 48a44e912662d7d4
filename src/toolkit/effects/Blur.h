#pragma once

#include <QImage>

// Applies a Gaussian blur with a standard deviation in pixels. The pixels at the edges are repeated beyond them. Only
// for formats with one byte per channel.
QImage blurred(QImage image, double deviation);
