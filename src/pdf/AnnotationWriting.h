#pragma once

#include <document/IPdfAnnotation.h>
#include <engine/PDFDoc.h>

// Annotations as entries of a PDF file. Called while the engine is held.
namespace RuduExtensions {

// A new annotation of the record's kind with its values, on no page yet and without an appearance.
rudu::Annot createAnnotation(rudu::PDFDoc& document, const IPdfAnnotation& record);

// Gives an annotation the record's values; its kind must be the record's.
void updateAnnotation(rudu::Annot annotation, const IPdfAnnotation& record);

void setContents(rudu::Annot annotation, const QString& contents);
void setRotation(const rudu::Annot& annotation, Angle rotation);
void setStrokeColor(rudu::Annot annotation, ColorComponents color); // with its opacity
void setTextStyle(rudu::Annot annotation, const TextStyle& style);

} // namespace RuduExtensions
