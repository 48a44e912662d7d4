#include <pdf/RuduExtensions.h>

#include <document/DocumentExtensions.h>
#include <document/IPdfPage.h>
#include <engine/EngineError.h>
#include <framework/Logger.h>

#include <algorithm>
#include <utility>

namespace {

constexpr std::pair<LineEndStyle, const char*> lineEndings[] = {
    {LineEndStyle::None, "None"},
    {LineEndStyle::Square, "Square"},
    {LineEndStyle::Circle, "Circle"},
    {LineEndStyle::Diamond, "Diamond"},
    {LineEndStyle::ArrowOpen, "OpenArrow"},
    {LineEndStyle::ArrowOpenReversed, "ROpenArrow"},
    {LineEndStyle::ArrowClosed, "ClosedArrow"},
    {LineEndStyle::ArrowClosedReversed, "RClosedArrow"},
    {LineEndStyle::Butt, "Butt"},
    {LineEndStyle::Slash, "Slash"},
};

} // namespace

void RuduExtensions::log(const std::exception_ptr& failure, std::source_location caller)
{
    try {
        std::rethrow_exception(failure);
    } catch (const rudu::EngineError& error) {
        Logger::write(SeverityLevel::Error,
            QStringLiteral("PDFRuduException - Code:%1  File:%2  Func:%3  Line:%4  Expr:%5  Message:%6")
                .arg(QString::number(int(error.code())), error.file(), error.function(), QString::number(error.line()),
                    error.condition(), error.message()),
            {}, caller);
    } catch (...) {
        Logger::write(failure, true, {}, {}, caller);
    }
}

rudu::Color RuduExtensions::toRudu(ColorComponents color)
{
    return {color.red() / 255.0, color.green() / 255.0, color.blue() / 255.0};
}

ColorComponents RuduExtensions::toPortable(const rudu::Color& color, double opacity)
{
    const auto part = [](double value) { return ProportionF::clamp(static_cast<float>(value)); };
    return ColorComponents::fromValues(part(color.red), part(color.green), part(color.blue), part(opacity));
}

QByteArray RuduExtensions::toRudu(LineEndStyle style)
{
    const auto* const found = std::ranges::find(lineEndings, style, &std::pair<LineEndStyle, const char*>::first);
    Guard::isInRange(found != std::end(lineEndings), "style", QStringLiteral("There is no such line ending."));
    return found->second;
}

LineEndStyle RuduExtensions::toPortable(const QByteArray& lineEnding)
{
    for (const auto& [style, name] : lineEndings)
        if (lineEnding == name)
            return style;
    return LineEndStyle::None;
}

TextQuad2D RuduExtensions::toFileOrder(const TextQuad2D& region)
{
    return {region.point4, region.point3, region.point1, region.point2};
}

TextQuad2D RuduExtensions::fromFileOrder(const TextQuad2D& quad)
{
    const bool goesAround = (quad.point2 - quad.point1).dot(quad.point4 - quad.point3) < 0;
    return goesAround ? quad : TextQuad2D{quad.point3, quad.point4, quad.point2, quad.point1};
}

Point2D RuduExtensions::topLeftOf(const rudu::Destination& destination, const IPdfPage& page)
{
    const Rectangle2D shown = page.cropBounds();
    const auto numberAt = [&](int index, double fallback) {
        return destination.obj().at(index).asNumber().value_or(fallback);
    };
    if (destination.fit() == rudu::Destination::Fit::XYZ) {
        const Point2D corner = scrollTargetFor(shown, page);
        return Point2D(numberAt(2, corner.x), numberAt(3, corner.y)).fitIn(shown);
    }
    const Rectangle2D line(shown.minX(), numberAt(2, shown.minY()), shown.maxX(), numberAt(2, shown.maxY()));
    return scrollTargetFor(line, page).fitIn(shown);
}
