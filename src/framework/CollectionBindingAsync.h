#pragma once

#include <framework/AsyncCollection.h>
#include <framework/CollectionBinding.h>
#include <framework/Steps.h>

// Mirrors a list of the model into an AsyncCollection, and converts each item. Changes are applied in their original
// order. If a hook of the target fails, the failure is reported, and the lists stay in sync. The source and the target
// must outlive the binding. Destroying the binding leaves the items in the target.
template <class TSource, class TTarget> class CollectionBindingAsync {
public:
    using Source = ReadOnlyObservableCollection<TSource>;
    using Converter = std::function<TTarget(const TSource&)>;

    CollectionBindingAsync(const Source& source, AsyncCollection<TTarget>& target, Converter converter)
        : _source(source), _target(target), _binding(_converted, std::move(converter))
    {
    }

    // Refills the target, and starts to follow the source. Call it once. Changes of the source during the
    // initialization are applied, too.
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
    Task<> fillTarget()
    {
        // Does not await a change before the next one. The changes still stay in order, because each call immediately
        // queues for the lock of `_target`.
        _subscription = _converted.changed.subscribe([this](const auto& change) { apply(change).forget(); });
        std::vector<Task<>> operations{_target.clear()};
        addItems(0, _converted.items(), operations);
        return all(std::move(operations));
    }

    // Inserts each item with its own call, because a call ends when a hook of the target fails. A single call would
    // leave out the items after the failed one.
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
    ObservableCollection<TTarget> _converted;
    CollectionBinding<TSource, TTarget> _binding;
    Subscription _subscription;
};
