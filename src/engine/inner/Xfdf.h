#pragma once

#include <engine/Annot.h>

class QXmlStreamReader;
class QXmlStreamWriter;

namespace rudu::inner {

// One annotation as an XFDF element, all but the page that it is on. XFDF has no words for everything, least of all for
// an appearance.
void writeXfdf(QXmlStreamWriter& xml, const Annot& annot, int pageNumber);

// "highlight" for AnnotType::Highlight, and back; Unknown for what is not made by readers.
QString xfdfName(AnnotType type);
AnnotType typeOfXfdf(QStringView name);

// Takes over what the element says, where it differs from what the annotation has, and reads up to the element's end.
// Answers the id of the annotation that it is a reply to.
QString readXfdf(QXmlStreamReader& xml, Annot& annot);

// The text as it can stand in XML: with plain line ends and without control characters.
QString toXmlText(const QString& text);

} // namespace rudu::inner
