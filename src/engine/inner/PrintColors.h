#pragma once

#include <engine/inner/Context.h>

#include <array>

// What is meant for print tells the amounts of four inks. Without colour profiles, MuPDF takes them for pure light, and
// photos and brochures would shine like neon. Here they look as on paper.
namespace rudu::inner {

// Red, green and blue, of cyan, magenta, yellow and black; all from 0 to 1.
std::array<float, 3> lightOf(const std::array<float, 4>& inks);

// Whether its colours are mixed of inks in the end, and MuPDF knows no better way to show them.
bool isOfInks(const fz_colorspace* space);

// To be called as MuPDF's own functions. The first takes colours of any space.
void toLight(fz_context* context, fz_colorspace* space, const float* color, float* light);
fz_image* findLight(fz_context* context, fz_image* inks); // the same picture, for all pages that show it
void forgetUnusedLight(fz_context* context); // what no page shows any more, or its inks would fill the memory
void showAsLight(fz_context* context, fz_shade& gradient);

} // namespace rudu::inner
