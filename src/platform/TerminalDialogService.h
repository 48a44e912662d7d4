#pragma once

#include <framework/Errors.h>
#include <services/IDialogService.h>

// Dialog service for a call without a user, such as one that only creates an image. Messages and questions are thrown
// as failures, which end the program with their text.
class TerminalDialogService : public IDialogService {
public:
    Task<> send(QString title, QString message) override { co_return fail(title, message); }
    Task<> send(QString title, QString message, QString) override { co_return fail(title, message); }
    Task<std::shared_ptr<DialogOption>> send(
        QString title, QString message, std::vector<std::shared_ptr<DialogOption>>) override
    {
        fail(title, message);
        co_return nullptr;
    }
    Task<bool> confirm(QString title, QString message, QString, QString, Enter) override
    {
        fail(title, message);
        co_return false;
    }
    Task<std::optional<bool>> confirm(QString title, QString message, QString, QString, QString, Enter) override
    {
        fail(title, message);
        co_return std::nullopt;
    }

private:
    static void fail(const QString& title, const QString& message)
    {
        throw InvalidOperationError(title + QStringLiteral(": ") + message);
    }
};
