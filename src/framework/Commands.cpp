#include <framework/Commands.h>

bool ICommand::canExecute(const QVariant& parameter) const noexcept
{
    try {
        return canExecuteVariant(parameter);
    } catch (...) {
        reportFailure(std::current_exception());
        return false;
    }
}

void ICommand::execute(const QVariant& parameter) noexcept
{
    try {
        executeVariant(parameter);
    } catch (...) {
        reportFailure(std::current_exception());
    }
}

DelegateCommand<void>::DelegateCommand(std::function<void()> executedAction, bool isEnabled)
    : _executedAction(std::move(executedAction))
{
    Guard::isNotNull(_executedAction, "executedAction");
    setIsEnabled(isEnabled);
}

void DelegateCommand<void>::onExecute(const QVariant& /*parameter*/)
{
    const auto action = _executedAction;
    action();
}
