#pragma once

#include <framework/AsyncCollection.h>
#include <framework/CollectionBinding.h>
#include <framework/Steps.h>

// Mirrors a list of the model into a list whose items are brought up and down by tasks, each item converted. Changes
// are applied in the order in which they were made. What a change's hooks fail with is reported; the lists stay in
// step. Source and target outlive the binding; when it ends, the target keeps its items.
template <class TSource, class TTarget> class CollectionBindingAsync {
public:
    using Source = ReadOnlyObservableCollection<TSource>;
    using Converter = std::function<TTarget(const TSource&)>;

    CollectionBindingAsync(const Source& source, AsyncCollection<TTarget>& target, Converter converter)
        : _source(source), _target(target), _binding(_converted, std::move(converter))
    {
    }

    // Fills the target anew and goes live, once; changes made before the task is done are not missed.
    Task<> initialize()
    {
        const std::vector<std::function<Task<>()>> steps{
            [this] {
                _binding.setSource(&_source);
                return completedTask();
            },
            [this] { return fillTarget(); },
        };
        return allInOrder(steps);
    }

private:
    // Every operation asks for the target's lock at once, inside the source's notification: that keeps them in order.
    Task<> fillTarget()
    {
        _subscription = _converted.changed.subscribe([this](const auto& change) { apply(change).forget(); });
        std::vector<Task<>> operations{_target.clear()};
        addItems(0, _converted.items(), operations);
        return all(std::move(operations));
    }

    // One operation for each item: a hook that fails ends an operation, and must not keep the next items from coming.
    void addItems(int index, const std::vector<TTarget>& items, std::vector<Task<>>& operations)
    {
        for (const TTarget& item : items)
            operations.push_back(_target.insert(index++, item));
    }

    Task<> apply(const CollectionChange<TTarget>& change)
    {
        std::vector<Task<>> operations;
        switch (change.action) {
        case CollectionAction::Add:
            addItems(change.newIndex, change.newItems, operations);
            break;
        case CollectionAction::Remove:
            for (std::size_t count = change.oldItems.size(); count > 0; --count)
                operations.push_back(_target.removeRange(change.oldIndex, 1));
            break;
        case CollectionAction::Replace:
            operations.push_back(_target.replace(change.newIndex, change.newItems.front()));
            break;
        case CollectionAction::Move:
            operations.push_back(_target.move(change.oldIndex, change.newIndex));
            break;
        case CollectionAction::Reset:
            operations.push_back(_target.clear());
            break;
        }
        return all(std::move(operations));
    }

    const Source& _source;
    AsyncCollection<TTarget>& _target;
    ObservableCollectionX<TTarget> _converted;
    CollectionBinding<TSource, TTarget> _binding;
    Subscription _subscription;
};
