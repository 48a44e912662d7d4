#pragma once

#include <engine/inner/Context.h>

#include <array>

// Conversion of CMYK colors to RGB as they look in print. Without color profiles, MuPDF uses a simple formula, which
// shows photos and brochures in neon colors.
namespace rudu::inner {

// Converts cyan, magenta, yellow and black to red, green and blue. All values are from 0 to 1.
std::array<float, 3> cmykToRgb(const std::array<float, 4>& cmyk);

// Whether the color space is based on CMYK, and has no ICC profile that MuPDF can use.
bool isCmykBased(const fz_colorspace* space);

// These functions throw MuPDF's errors, so use them within `call`, like functions of MuPDF. `toRgb` accepts colors of
// any color space.
void toRgb(fz_context* context, fz_colorspace* space, const float* color, float* rgb);
fz_image* findRgbImage(fz_context* context, fz_image* cmykImage); // returns the RGB version, which all pages share
void dropUnusedRgbImages(fz_context* context); // frees RGB versions that no page uses, together with their CMYK images
void convertToRgb(fz_context* context, fz_shade& gradient);

} // namespace rudu::inner
