#include <framework/ViewModelBase.h>

#include <framework/Guard.h>
#include <framework/Steps.h>

Task<> ViewModelBase::activate()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _activationLock.lock();
    Guard::isValid(
        !_isDisposed, QStringLiteral("Cannot activate a disposed view model - id:%1.").arg(QString::number(id())));
    if (_isActive)
        co_return;
    co_await cascade(_dependents, &IActivatable::activate);
    setProperty(_isActive, true, {"isActive"});
    if (++_activationCount == 1)
        co_await onInitialize();
    co_await onActivate();
}

Task<> ViewModelBase::deactivate()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _activationLock.lock();
    if (_isDisposed || !_isActive)
        co_return;
    co_await cascade(_dependents, &IActivatable::deactivate);
    setProperty(_isActive, false, {"isActive"});
    co_await onDeactivate();
}

Task<> ViewModelBase::disposeAsync()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _activationLock.lock();
    if (_isDisposed)
        co_return;
    _isDisposed = true;
    const std::vector<std::function<Task<>()>> steps{
        [this] { return cascade(_dependents, &IActivatable::disposeAsync); },
        [this] { return _isActive ? onDeactivate() : completedTask(); },
        [this] {
            setProperty(_isActive, false, {"isActive"});
            return onDispose();
        },
        [this] {
            _dependents.clear();
            setParentViewModel(nullptr);
            return completedTask();
        },
    };
    co_await allInOrder(steps);
}

void ViewModelBase::setParentViewModel(IViewModel* parent)
{
    _parent = parent;
    _parentObject = parent ? &parent->notifier() : nullptr;
}

void ViewModelBase::throwIfDisposed() const
{
    Guard::isNotDisposed(_isDisposed, metaObject()->className());
}

Task<> ViewModelBase::addDependent(std::shared_ptr<IViewModel> dependent)
{
    if (std::ranges::find(_dependents, dependent) != _dependents.end())
        return completedTask();
    _dependents.push_back(dependent);
    return _isActive ? dependent->activate() : dependent->deactivate();
}

Task<> ViewModelBase::addDependents(std::vector<std::shared_ptr<IViewModel>> dependents)
{
    std::vector<Task<>> tasks;
    for (auto& dependent : dependents)
        tasks.push_back(addDependent(std::move(dependent)));
    return all(std::move(tasks));
}

Task<> ViewModelBase::removeDependent(std::shared_ptr<IViewModel> dependent)
{
    const auto found = std::ranges::find(_dependents, dependent);
    if (found == _dependents.end())
        return completedTask();
    _dependents.erase(found);
    return dependent->deactivate();
}

Task<> ViewModelBase::removeDependents(std::vector<std::shared_ptr<IViewModel>> dependents)
{
    std::vector<Task<>> tasks;
    for (auto& dependent : dependents)
        tasks.push_back(removeDependent(std::move(dependent)));
    return all(std::move(tasks));
}

void ViewModelPartBase::setIsSelected(bool isSelected)
{
    if (setProperty(_isSelected, isSelected, {"isSelected"}))
        runGuarded([&] { onIsSelectedChanged(isSelected); });
}
