#pragma once

#include <engine/Annot.h>

class QXmlStreamReader;
class QXmlStreamWriter;

namespace rudu::inner {

// Writes an annotation as an XFDF element. XFDF supports only some properties of annotations, and no appearances.
void writeXfdf(QXmlStreamWriter& xml, const Annot& annot, int pageNumber);

// Converts an annotation type to the name of its XFDF element, such as "highlight" for AnnotType::Highlight, and back.
// Returns Unknown if the name is not a type of markup annotation.
QString xfdfName(AnnotType type);
AnnotType typeOfXfdf(QStringView name);

// Reads an XFDF element up to its end, and changes the properties of the annotation that differ. Returns the ID of the
// annotation to which this one is a reply.
QString readXfdf(QXmlStreamReader& xml, Annot& annot);

// Converts line ends and removes characters that are not allowed in XML.
QString toXmlText(const QString& text);

} // namespace rudu::inner
