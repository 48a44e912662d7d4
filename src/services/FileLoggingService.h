#pragma once

#include <framework/Logger.h>
#include <services/IFile.h>

// Keeps a text file of everything that is logged, a line for each entry. Nobody waits for the file, and an entry that
// cannot be written is lost.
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
