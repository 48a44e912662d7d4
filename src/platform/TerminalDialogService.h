#pragma once

#include <framework/Errors.h>
#include <services/IDialogService.h>

// Dialog service for command-line calls that open no window, such as creating an image of a page. Throws each message
// or question as an error, which ends the program with that text.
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
