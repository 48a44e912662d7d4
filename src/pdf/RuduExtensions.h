#pragma once

#include <engine/Color.h>
#include <engine/Outline.h>
#include <exception>
#include <geometry/ColorComponents.h>
#include <geometry/LineArrow.h>
#include <source_location>

class IPdfPage;

// The engine's values as the document's and back, and the log of its failures.
namespace RuduExtensions {

// A failure that was caught here; an engine's failure tells where in the engine it came from.
void log(const std::exception_ptr& failure, std::source_location caller = std::source_location::current());

rudu::Color toRudu(ColorComponents color); // the opacity travels apart
ColorComponents toPortable(const rudu::Color& color, double opacity = 1); // values outside 0 to 1 become the nearest

QByteArray toRudu(LineEndStyle style); // by its name in the file
LineEndStyle toPortable(const QByteArray& lineEnding);

// The corners of marked text. Files begin with the upper left one and go on line by line, against the letter of the
// format, because every program does; those that go around the text instead are read as well.
TextQuad2D toFileOrder(const TextQuad2D& region);
TextQuad2D fromFileOrder(const TextQuad2D& quad);

// What the destination brings to the upper left corner of the view, where it tells a place or a height. A number that
// is missing is that of the page's own corner, as one reads it.
Point2D cornerOf(const rudu::Destination& destination, const IPdfPage& page);

} // namespace RuduExtensions
