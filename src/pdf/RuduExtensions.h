#pragma once

#include <engine/Color.h>
#include <engine/Outline.h>
#include <exception>
#include <geometry/ColorComponents.h>
#include <geometry/LineArrow.h>
#include <source_location>

class IPdfPage;

// Conversions between the types of the engine and those of the document interfaces, and logging of engine errors.
namespace RuduExtensions {

// Logs an exception that was caught in `caller`. For an EngineError, also logs where it occurred in the engine.
void log(const std::exception_ptr& failure, std::source_location caller = std::source_location::current());

rudu::Color toRudu(ColorComponents color); // without the opacity
ColorComponents toPortable(const rudu::Color& color, double opacity = 1); // clamps values to the range from 0 to 1

QByteArray toRudu(LineEndStyle style); // returns the PDF name
LineEndStyle toPortable(const QByteArray& lineEnding);

// Convert the order of the corners of text markup (/QuadPoints). In files, it is upper left, upper right, lower left,
// lower right. This deviates from the PDF standard (counterclockwise), but matches other software. `fromFileOrder`
// accepts both.
TextQuad2D toFileOrder(const TextQuad2D& region);
TextQuad2D fromFileOrder(const TextQuad2D& quad);

// Returns the point on the page that an XYZ or FitH destination shows in the upper left corner of the view. Missing
// coordinates default to the upper left corner of the page as displayed.
Point2D topLeftOf(const rudu::Destination& destination, const IPdfPage& page);

} // namespace RuduExtensions
