#pragma once

#include <QImage>

// Applies a Gaussian blur with a standard deviation in pixels. Repeats the edge pixels beyond the image. Only for
// formats with one byte per channel.
QImage blurred(QImage image, double deviation);
