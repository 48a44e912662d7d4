#include <presentation/RunCommand.h>

#include <context/INotification.h>
#include <framework/ScopedRelease.h>
#include <framework/ViewModelBase.h>

namespace {

// Returns references that keep the owner and all of its parents alive while a command runs. The command may use them
// even after the user has closed their document or dialog.
std::vector<std::shared_ptr<NotifyBase>> keepOwnersAlive(NotifyBase& owner)
{
    std::vector<std::shared_ptr<NotifyBase>> references;
    for (auto* object = &owner; object;) {
        references.push_back(object->weak_from_this().lock());
        const auto* const viewModel = dynamic_cast<ViewModelBase*>(object);
        auto* const parent = viewModel ? viewModel->parentViewModel() : nullptr;
        object = parent ? &parent->notifier() : nullptr;
    }
    return references;
}

} // namespace

Task<bool> runCommand(
    IAppContext& context, NotifyBase& owner, ICommand& command, QString failureTitle, std::function<Task<>()> work)
{
    const auto self = keepOwnersAlive(owner);
    command.setIsEnabled(false);
    const ScopedRelease enabling([&command] { command.setIsEnabled(true); });
    co_return co_await runReportingErrors(context, owner, std::move(failureTitle), std::move(work));
}

Task<bool> runReportingErrors(
    IAppContext& context, NotifyBase& owner, QString failureTitle, std::function<Task<>()> work)
{
    const auto self = keepOwnersAlive(owner);
    QString reason;
    try {
        co_await work();
        co_return true;
    } catch (const CanceledError&) {
        co_return false;
    } catch (const ObjectDisposedError&) { // the user has closed the document meanwhile, and needs no message
        Logger::write(std::current_exception(), true);
        co_return false;
    } catch (...) {
        Logger::write(std::current_exception(), true);
        reason = textForUser(std::current_exception());
    }
    // Does not wait until the user has closed the message, which may take hours.
    const auto alertTask = context.notifications().alert(failureTitle, reason, SeverityLevel::Error);
    if (alertTask.isFailed())
        co_await alertTask; // throws, because the message could not be shown
    co_return false;
}
