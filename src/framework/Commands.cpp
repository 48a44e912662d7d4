#include <framework/Commands.h>

bool ICommand::canExecute(const QVariant& parameter) const noexcept
{
    bool isPossible = false;
    runGuarded([&] { isPossible = canExecuteVariant(parameter); });
    return isPossible;
}

void ICommand::execute(const QVariant& parameter) noexcept
{
    runGuarded([&] { executeVariant(parameter); });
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
