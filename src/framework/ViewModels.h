#pragma once

#include <framework/NotifyBase.h>
#include <framework/Task.h>

// Object that is activated, deactivated and disposed together with its owner. Each call is first passed on to the
// dependents of the object, and the returned task also waits for them.
class IActivatable {
public:
    virtual ~IActivatable() = default;

    virtual Task<> activate() = 0;
    virtual Task<> deactivate() = 0;
    // Releases the resources of the object permanently.
    virtual Task<> disposeAsync() = 0;
};

// Calls `step` for all dependents, and then waits for all of them. A failure does not stop the others.
template <class T> Task<> cascade(std::vector<std::shared_ptr<T>> dependents, Task<> (IActivatable::*step)())
{
    std::vector<Task<>> tasks;
    for (const auto& dependent : dependents)
        tasks.push_back((dependent.get()->*step)());
    co_await all(std::move(tasks));
}

class IViewModel : public virtual IActivatable {
public:
    // Identifies the kind of screen or panel.
    virtual int id() const = 0;
    virtual bool isActive() const = 0;

    // Returns the object that QML binds to, and that reports changes of the properties.
    virtual NotifyBase& notifier() = 0;
};

// View model of an item in a selectable list. The list sets `isSelected`, and the item reports the change as a
// property.
class IViewModelPart : public virtual IViewModel {
public:
    virtual bool isSelected() const = 0;
    virtual void setIsSelected(bool isSelected) = 0;
};
