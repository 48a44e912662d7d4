#pragma once

#include <document/IPdfAnnotation.h>
#include <engine/PDFDoc.h>

// Functions that write annotations to a PDF file. The caller must hold an EngineLock.
namespace RuduExtensions {

// Creates an annotation with the type and the values of the record. The annotation is not on a page yet, and has no
// appearance unless it is a note.
rudu::Annot createAnnotation(rudu::PDFDoc& document, const IPdfAnnotation& record);

// Applies the values of the record to an annotation, which must have the same type.
void updateAnnotation(rudu::Annot annotation, const IPdfAnnotation& record);

void setContents(rudu::Annot annotation, const QString& contents);
void setRotation(const rudu::Annot& annotation, Angle rotation);
void setStrokeColor(rudu::Annot annotation, ColorComponents color); // also sets the opacity
void setTextStyle(rudu::Annot annotation, const TextStyle& style);

} // namespace RuduExtensions
