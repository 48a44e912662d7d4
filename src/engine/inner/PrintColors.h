#pragma once

#include <engine/inner/Context.h>

#include <array>

// Conversion of CMYK colors to RGB as they look in print. Without color profiles, MuPDF uses a simple formula, which
// shows photos and brochures in neon colors.
namespace rudu::inner {

// Converts cyan, magenta, yellow and black to red, green and blue. All values are from 0 to 1.
std::array<float, 3> lightOf(const std::array<float, 4>& inks);

// Whether the color space is based on CMYK, and has no ICC profile that MuPDF can use.
bool isOfInks(const fz_colorspace* space);

// These functions throw MuPDF's errors, so call them like functions of MuPDF. `toLight` accepts colors of any color
// space.
void toLight(fz_context* context, fz_colorspace* space, const float* color, float* light);
fz_image* findLight(fz_context* context, fz_image* inks); // returns the RGB version, which all pages share
void forgetUnusedLight(fz_context* context); // frees RGB versions that no page uses, together with their CMYK images
void showAsLight(fz_context* context, fz_shade& gradient);

} // namespace rudu::inner
