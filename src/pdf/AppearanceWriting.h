#pragma once

#include <document/IPdfAppearance.h>
#include <engine/Element.h>
#include <engine/ElementWriter.h>

// Vector elements as content of a PDF file, and back. Called while the engine is held.
namespace RuduExtensions {

// The record as a form object that shows the same drawing; null without a record. A drawing that was copied may come
// from another document: as the engine then holds both, nobody may hold one of them already.
rudu::Obj createAppearance(rudu::PDFDoc& document, const std::shared_ptr<const IPdfAppearance>& record);

void write(rudu::ElementWriter& writer, rudu::PDFDoc& document, const IVectorElement2D& element);

Path2D asPath(const rudu::Element& element);

// A copy of the drawing with another color where it had this one. Null where it did not.
rudu::Obj repaint(const rudu::Obj& drawing, ColorComponents before, ColorComponents now, bool keepsFill);

} // namespace RuduExtensions
