#pragma once

#include <document/IPdfAppearance.h>
#include <engine/Element.h>
#include <engine/ElementWriter.h>

// Vector elements as content of a PDF file, and back. Called while the engine is held.
namespace RuduExtensions {

// The record as a form object that shows the same drawing; null without a record.
rudu::Obj createAppearance(rudu::PDFDoc& document, const std::shared_ptr<const IPdfAppearance>& record);
// The document whose drawing the record repeats whole: to be held, too, while the record is written. Null without one.
std::shared_ptr<rudu::PDFDoc> sourceOf(const std::shared_ptr<const IPdfAppearance>& record);

void write(rudu::ElementWriter& writer, rudu::PDFDoc& document, const IVectorElement2D& element);

Path2D asPath(const rudu::Element& element);

} // namespace RuduExtensions
