#include <services/FileLoggingService.h>

namespace {

// IFile queues calls to `appendText`, so lines keep their order.
Task<> writeLine(std::shared_ptr<IFile> file, QString text)
{
    try {
        co_await file->appendText(text + QStringLiteral("\r\n"));
    } catch (...) {
        // Ignored, because reporting the failure would use the log again.
    }
}

} // namespace

void FileLoggingService::write(SeverityLevel level, const QString& message, const std::optional<LogProperties>&,
    const std::source_location& caller)
{
    writeLine(_file, Logger::createMessage(level, message, {}, caller)).forget();
}

void FileLoggingService::write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
    const std::optional<LogProperties>&, const std::source_location& caller)
{
    writeLine(_file, Logger::createMessage(failure, isHandled, otherInfo, {}, caller)).forget();
}
