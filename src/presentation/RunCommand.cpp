#include <presentation/RunCommand.h>

#include <context/INotification.h>
#include <framework/Hold.h>

Task<bool> runCommand(
    IAppContext& context, NotifyBase& owner, ICommand& command, QString failureTitle, std::function<Task<>()> work)
{
    const auto self = owner.weak_from_this().lock();
    command.setIsEnabled(false);
    const Hold enabling([&command] { command.setIsEnabled(true); });
    co_return co_await runTold(context, owner, failureTitle, std::move(work));
}

Task<bool> runTold(IAppContext& context, NotifyBase& owner, QString failureTitle, std::function<Task<>()> work)
{
    const auto self = owner.weak_from_this().lock();
    QString reason;
    try {
        co_await work();
        co_return true;
    } catch (const CanceledError&) {
        co_return false;
    } catch (...) {
        Logger::write(std::current_exception(), true);
        reason = failureText(std::current_exception());
    }
    co_await context.notifications().alert(failureTitle, reason, SeverityLevel::Error);
    co_return false;
}
