#pragma once

#include <engine/PDFDoc.h>
#include <geometry/IVectorElement2D.h>

// What new pages begin with.
namespace RuduExtensions {

// An empty page that shows the colour all over, and the elements on it. White and transparent colours are not painted.
rudu::Page createPage(rudu::PDFDoc& document, const Dimensions& size, ColorComponents background,
    const std::vector<IVectorElement2D>& pattern = {});

} // namespace RuduExtensions
