#pragma once

#include <engine/Color.h>
#include <exception>
#include <geometry/ColorComponents.h>
#include <source_location>

// The engine's values as the document's and back, and the log of its failures.
namespace RuduExtensions {

// A failure that was caught here; an engine's failure tells where in the engine it came from.
void log(const std::exception_ptr& failure, std::source_location caller = std::source_location::current());

rudu::Color toRudu(ColorComponents color); // the opacity travels apart
ColorComponents toPortable(const rudu::Color& color, double opacity = 1); // values outside 0 to 1 become the nearest

} // namespace RuduExtensions
