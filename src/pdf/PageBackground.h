#pragma once

#include <engine/PDFDoc.h>
#include <geometry/IVectorElement2D.h>

namespace RuduExtensions {

// Creates a page with a background color and a pattern. A white or transparent background is not painted.
rudu::Page createPage(rudu::PDFDoc& document, const Dimensions& size, ColorComponents background,
    const std::vector<IVectorElement2D>& pattern = {});

} // namespace RuduExtensions
