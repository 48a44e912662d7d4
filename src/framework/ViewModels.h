#pragma once

#include <framework/NotifyBase.h>
#include <framework/Task.h>

// Something that lives along with its owner: it is shown, hidden and finally disposed with it. Each task is done when
// everything that depends on the object has followed.
class IActivatable {
public:
    virtual ~IActivatable() = default;

    virtual Task<> activate() = 0;
    virtual Task<> deactivate() = 0;
    // Releases for good what the object holds.
    virtual Task<> disposeAsync() = 0;
};

// Takes the step with every one of them: all are started before any is awaited, and one that fails stops no other.
template <class T> Task<> cascade(std::vector<std::shared_ptr<T>> dependents, Task<> (IActivatable::*step)())
{
    std::vector<Task<>> tasks;
    for (const auto& dependent : dependents)
        tasks.push_back((dependent.get()->*step)());
    co_await all(std::move(tasks));
}

// A view model as its owner and the views see it.
class IViewModel : public virtual IActivatable {
public:
    // The kind of screen or panel; views pick their template by it.
    virtual int id() const = 0;
    virtual bool isActive() const = 0;

    // The object that markup binds to and that announces the properties.
    virtual NotifyBase& notifier() = 0;
};

// A view model that is an item of a selectable list. The list sets the flag; the item announces it as "isSelected".
class IViewModelPart : public virtual IViewModel {
public:
    virtual bool isSelected() const = 0;
    virtual void setIsSelected(bool isSelected) = 0;
};
