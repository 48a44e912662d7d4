#include <pdf/RuduExtensions.h>

#include <engine/EngineError.h>
#include <framework/Logger.h>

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
