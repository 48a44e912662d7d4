#pragma once

#include <framework/AsyncLock.h>
#include <framework/DependentCollection.h>
#include <framework/SharedObject.h>

#include <QPointer>

// The base of every view model: it is activated when its view is shown, deactivated when that is hidden, and disposed
// in the end; one after the other, however the calls overlap. What depends on it goes along, and first: child view
// models and their collections. Subclasses say what happens in the four hooks.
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
    // How often it has become active.
    int activationCount() const { return _activationCount; }

    // Null without an owner, and once that is gone.
    IViewModel* parentViewModel() const { return _parentObject ? _parent : nullptr; }
    void setParentViewModel(IViewModel* parent);

    Q_SIGNAL void isActiveChanged();

protected:
    // Once, before the first onActivate.
    virtual Task<> onInitialize() { return completedTask(); }
    virtual Task<> onActivate() { return completedTask(); }
    virtual Task<> onDeactivate() { return completedTask(); }
    virtual Task<> onDispose() { return completedTask(); }

    void throwIfDisposed() const;

    // A dependent follows from now on, and is activated or deactivated at once, as its owner is.
    Task<> addDependent(std::shared_ptr<IViewModel> dependent);
    Task<> addDependents(std::vector<std::shared_ptr<IViewModel>> dependents);
    // It is deactivated, not disposed.
    Task<> removeDependent(std::shared_ptr<IViewModel> dependent);
    Task<> removeDependents(std::vector<std::shared_ptr<IViewModel>> dependents);

    // Sets a property that holds a child: the old one stops depending on this view model, the new one begins to.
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

    // Child view models in a list that follows this view model; `parent` is this.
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

// A view model that is an item of a selectable list.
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
