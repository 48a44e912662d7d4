#pragma once

#include <framework/Errors.h>
#include <source_location>

namespace rudu {

// An error of the PDF engine, with its source location.
class EngineError : public Error {
public:
    enum class Code { Generic, Memory, Syntax, LimitExceeded, WrongPassword, Canceled };

    EngineError(Code code, QString condition, const QString& message,
        std::source_location location = std::source_location::current())
        : Error(message), _code(code), _condition(std::move(condition)), _location(location)
    {
    }

    Code code() const { return _code; }
    const QString& condition() const { return _condition; } // name of the failed check; "mupdf" for errors of MuPDF
    QString file() const { return QString::fromUtf8(_location.file_name()); }
    QString function() const { return QString::fromUtf8(_location.function_name()); }
    int line() const { return static_cast<int>(_location.line()); }

private:
    Code _code;
    QString _condition;
    std::source_location _location;
};

} // namespace rudu
