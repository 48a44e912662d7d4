#pragma once

#include <framework/AsyncLock.h>
#include <framework/DependentCollection.h>
#include <framework/SharedObject.h>

#include <QPointer>

// Base class of all view models. A view model is activated when its view is shown, deactivated when the view is hidden,
// and finally disposed. Each of these calls is first passed on to the dependents: child view models, and collections of
// them. Overlapping calls run one after the other. Subclasses override the four hooks.
class ViewModelBase : public NotifyBase, public virtual IViewModel {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(int id READ id CONSTANT)
    Q_PROPERTY(bool isActive READ isActive NOTIFY isActiveChanged)

public:
    int id() const override { return 0; }
    bool isActive() const final { return _isActive; }
    NotifyBase& notifier() final { return *this; }

    Task<> activate() final;
    Task<> deactivate() final;
    Task<> disposeAsync() final;

    bool isDisposed() const { return _isDisposed; }
    int activationCount() const { return _activationCount; }

    // Null if there is no parent, or if the parent was destroyed.
    IViewModel* parentViewModel() const { return _parentObject ? _parent : nullptr; }
    void setParentViewModel(IViewModel* parent);

    Q_SIGNAL void isActiveChanged();

protected:
    // Called once, before the first onActivate.
    virtual Task<> onInitialize() { return completedTask(); }
    virtual Task<> onActivate() { return completedTask(); }
    virtual Task<> onDeactivate() { return completedTask(); }
    virtual Task<> onDispose() { return completedTask(); }

    void throwIfDisposed() const;

    // Makes the dependent follow this view model, and activates or deactivates it to match the current state.
    Task<> addDependent(std::shared_ptr<IViewModel> dependent);
    Task<> addDependents(std::vector<std::shared_ptr<IViewModel>> dependents);
    // Deactivates the dependent, but does not dispose it.
    Task<> removeDependent(std::shared_ptr<IViewModel> dependent);
    Task<> removeDependents(std::vector<std::shared_ptr<IViewModel>> dependents);

    // Sets a property that contains a child view model. The new child becomes a dependent in place of the old one.
    template <class T>
    bool setDependent(std::shared_ptr<T>& field, std::shared_ptr<T> child, std::initializer_list<const char*> names)
    {
        const std::shared_ptr<T> old = field;
        if (!setProperty(field, child, names))
            return false;
        if (old)
            removeDependent(old).forget();
        if (child)
            addDependent(child).forget();
        return true;
    }

    // Create a list of child view models that follows this view model. `parent` must be `this`.
    template <class TItem = IViewModelPart, class TSource>
    std::shared_ptr<DependentCollectionSingleSelect<TSource, TItem>> createCollectionSingleSelect(TSource* parent)
    {
        return addCollection(makeShared<DependentCollectionSingleSelect<TSource, TItem>>(parent));
    }
    template <class TItem = IViewModelPart, class TSource>
    std::shared_ptr<DependentCollectionMultiSelect<TSource, TItem>> createCollectionMultiSelect(TSource* parent)
    {
        return addCollection(makeShared<DependentCollectionMultiSelect<TSource, TItem>>(parent));
    }

private:
    template <class T> std::shared_ptr<T> addCollection(std::shared_ptr<T> collection)
    {
        _dependents.push_back(collection);
        return collection;
    }

    AsyncLock _activationLock;
    std::vector<std::shared_ptr<IActivatable>> _dependents;
    IViewModel* _parent = nullptr;
    QPointer<NotifyBase> _parentObject;
    int _activationCount = 0;
    bool _isActive = false;
    bool _isDisposed = false;
};

// View model of an item in a selectable list.
class ViewModelPartBase : public ViewModelBase, public virtual IViewModelPart {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(bool isSelected READ isSelected WRITE setIsSelected NOTIFY isSelectedChanged)

public:
    bool isSelected() const final { return _isSelected; }
    void setIsSelected(bool isSelected) final;

    Q_SIGNAL void isSelectedChanged();

protected:
    virtual void onIsSelectedChanged(bool /*isSelected*/) { }

private:
    bool _isSelected = false;
};
