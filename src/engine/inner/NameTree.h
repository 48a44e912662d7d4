#pragma once

#include <engine/inner/Document.h>

namespace rudu::inner {

Obj findDestination(const PDFDoc& document, const QByteArray& name);
void addDestination(PDFDoc& document, const QByteArray& name, const Obj& destination);

} // namespace rudu::inner
