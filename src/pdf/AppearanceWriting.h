#pragma once

#include <document/IPdfAppearance.h>
#include <engine/Element.h>
#include <engine/ElementWriter.h>

// Functions that convert vector elements to the content of a PDF file, and back. Unless stated otherwise, the caller
// must hold an EngineLock.
namespace RuduExtensions {

// Creates a form XObject with the content of the record. Returns null if there is no record. If the record is a copy of
// an appearance in another document, both documents are locked. To avoid a deadlock, the caller must have locked both
// of them or neither.
rudu::Obj createAppearance(rudu::PDFDoc& document, const std::shared_ptr<const IPdfAppearance>& record);

void write(rudu::ElementWriter& writer, rudu::PDFDoc& document, const IVectorElement2D& element);

Path2D asPath(const rudu::Element& element);

// Returns a copy of an appearance stream in which the color `before` is replaced, or null if this is not possible or
// the color does not occur. `keepsFill` excludes filled areas.
rudu::Obj repaint(const rudu::Obj& appearance, ColorComponents before, ColorComponents now, bool keepsFill);

} // namespace RuduExtensions
