#include <framework/Errors.h>
#include <framework/Failures.h>
#include <framework/Logger.h>

#include <memory>
#include <mutex>
#include <QDebug>

namespace {

std::mutex handlerMutex;
std::shared_ptr<const FailureHandler> handler;

std::shared_ptr<const FailureHandler> currentHandler()
{
    const std::lock_guard guard(handlerMutex);
    return handler;
}

} // namespace

void reportFailure(const std::exception_ptr& failure, std::source_location caller) noexcept
{
    if (!failure || isCancellation(failure))
        return;
    try {
        if (const auto installed = currentHandler())
            return (*installed)(failure, caller);
    } catch (...) {
        // The handler itself has failed, so write to the log instead.
    }
    if (Logger::hasServices())
        return Logger::write(failure, false, {}, {}, caller);
    qWarning().noquote() << "Unhandled failure:" << failureText(failure) << "reported by" << caller.function_name();
}

void setFailureHandler(FailureHandler newHandler)
{
    const std::lock_guard guard(handlerMutex);
    handler = newHandler ? std::make_shared<const FailureHandler>(std::move(newHandler)) : nullptr;
}

QString failureText(const std::exception_ptr& failure)
{
    if (!failure)
        return {};
    try {
        std::rethrow_exception(failure);
    } catch (const Error& error) {
        return error.message();
    } catch (const std::exception& error) {
        return QString::fromUtf8(error.what());
    } catch (...) {
        return QStringLiteral("Unknown failure");
    }
}

QString textForUser(const std::exception_ptr& failure)
{
    const auto unexpected = QStringLiteral("Something unexpected went wrong. Please try again.");
    if (!failure)
        return {};
    try {
        std::rethrow_exception(failure);
    } catch (const ObjectDisposedError&) {
        return unexpected;
    } catch (const InvalidOperationError& error) {
        return error.message();
    } catch (const StorageError& error) {
        return error.message();
    } catch (const FormatError& error) {
        return error.message();
    } catch (...) {
        return unexpected;
    }
}

bool isCancellation(const std::exception_ptr& failure)
{
    if (!failure)
        return false;
    try {
        std::rethrow_exception(failure);
    } catch (const CanceledError&) {
        return true;
    } catch (...) {
        return false;
    }
}
