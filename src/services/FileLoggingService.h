#pragma once

#include <framework/Logger.h>
#include <services/IFile.h>

// Appends log entries to a text file, one per line. Writes asynchronously, and drops entries that cannot be written.
class FileLoggingService : public ILoggingService {
public:
    explicit FileLoggingService(std::shared_ptr<IFile> file) : _file(std::move(file)) { }

    SeverityLevel minimumLevel() const override { return SeverityLevel::Verbose; }
    void write(SeverityLevel level, const QString& message, const std::optional<LogProperties>& properties,
        const std::source_location& caller) override;
    void write(const std::exception_ptr& failure, bool isHandled, const QString& otherInfo,
        const std::optional<LogProperties>& properties, const std::source_location& caller) override;

private:
    const std::shared_ptr<IFile> _file;
};
