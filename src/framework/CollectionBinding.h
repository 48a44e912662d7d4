#pragma once

#include <framework/ObservableCollection.h>

#include <optional>

// Keeps a list of view models in sync with a list of the model. Converts the items that satisfy the condition, in the
// order of the source. The source and the target must outlive the binding. Destroying the binding leaves the items in
// the target.
template <class TSource, class TTarget> class CollectionBinding {
public:
    using Source = ReadOnlyObservableCollection<TSource>;
    using Target = ObservableCollection<TTarget>;
    using Converter = std::function<TTarget(const TSource&)>;
    using Condition = std::function<bool(const TSource&)>;

    CollectionBinding(
        Target& target, Converter converterFunction, Condition conditionFunction, const Source* source = nullptr)
        : _target(target), _convert(std::move(converterFunction)), _passes(std::move(conditionFunction))
    {
        setSource(source);
    }
    CollectionBinding(Target& target, Converter converterFunction, const Source* source = nullptr)
        : CollectionBinding(target, std::move(converterFunction), nullptr, source)
    {
    }
    CollectionBinding(const CollectionBinding&) = delete;
    CollectionBinding& operator=(const CollectionBinding&) = delete;

    const Source* source() const { return _source; }
    // Fills the target from another source, or clears it if `source` is null.
    void setSource(const Source* source);

    // Checks the condition again for all items. Call it when items have changed, because the source only reports
    // changes of the list itself.
    void refreshCondition();

private:
    void onSourceChanged(const CollectionChange<TSource>& change);
    void addItems(int startingIndex, const std::vector<TSource>& items);
    void removeItems(int startingIndex, int count);
    void replaceItem(int index, const TSource& newItem);
    void moveItem(int oldIndex, int newIndex);

    // Returns the converted item, or no value if it does not satisfy the condition. Also returns no value if the
    // conversion throws, so that the other items stay in sync.
    std::optional<TTarget> targetItem(const TSource& item, std::exception_ptr& firstFailure) const;
    int targetIndex(int sourceIndex) const
    {
        return static_cast<int>(std::count(_isShown.begin(), _isShown.begin() + sourceIndex, true));
    }

    Target& _target;
    Converter _convert;
    Condition _passes;
    const Source* _source = nullptr;
    std::vector<bool> _isShown; // for each source item, whether the target contains it
    Subscription _subscription;
};

template <class TSource, class TTarget> void CollectionBinding<TSource, TTarget>::setSource(const Source* source)
{
    if (source == _source)
        return;
    _subscription.reset();
    _source = source;
    _isShown.clear();
    _target.clear();
    if (!source)
        return;
    _subscription = source->changed.subscribe([this](const auto& change) { onSourceChanged(change); });
    addItems(0, source->items());
}

template <class TSource, class TTarget> void CollectionBinding<TSource, TTarget>::refreshCondition()
{
    for (int index = 0; _passes && _source && index < _source->count(); ++index)
        if (_passes(_source->at(index)) != _isShown[index])
            replaceItem(index, _source->at(index));
}

template <class TSource, class TTarget>
void CollectionBinding<TSource, TTarget>::onSourceChanged(const CollectionChange<TSource>& change)
{
    switch (change.action) {
    case CollectionAction::Add:
        return addItems(change.newIndex, change.newItems);
    case CollectionAction::Remove:
        return removeItems(change.oldIndex, static_cast<int>(change.oldItems.size()));
    case CollectionAction::Replace:
        return replaceItem(change.newIndex, change.newItems.front());
    case CollectionAction::Move:
        return moveItem(change.oldIndex, change.newIndex);
    case CollectionAction::Reset:
        _isShown.clear();
        return _target.clear();
    }
}

template <class TSource, class TTarget>
void CollectionBinding<TSource, TTarget>::addItems(int startingIndex, const std::vector<TSource>& items)
{
    std::exception_ptr firstFailure;
    std::vector<TTarget> converted;
    std::vector<bool> isShown;
    for (const TSource& item : items) {
        auto result = targetItem(item, firstFailure);
        isShown.push_back(result.has_value());
        if (result)
            converted.push_back(std::move(*result));
    }
    _isShown.insert(_isShown.begin() + startingIndex, isShown.begin(), isShown.end());
    _target.insert(targetIndex(startingIndex), std::move(converted));
    if (firstFailure)
        std::rethrow_exception(firstFailure);
}

template <class TSource, class TTarget>
void CollectionBinding<TSource, TTarget>::removeItems(int startingIndex, int count)
{
    const int first = targetIndex(startingIndex);
    const int end = targetIndex(startingIndex + count);
    _isShown.erase(_isShown.begin() + startingIndex, _isShown.begin() + startingIndex + count);
    _target.removeRange(first, end - first);
}

template <class TSource, class TTarget>
void CollectionBinding<TSource, TTarget>::replaceItem(int index, const TSource& newItem)
{
    std::exception_ptr firstFailure;
    auto converted = targetItem(newItem, firstFailure);
    const bool wasShown = _isShown[index];
    _isShown[index] = converted.has_value();
    if (converted && wasShown)
        _target.replace(targetIndex(index), std::move(*converted));
    else if (converted)
        _target.insert(targetIndex(index), std::move(*converted));
    else if (wasShown)
        _target.removeRange(targetIndex(index), 1);
    if (firstFailure)
        std::rethrow_exception(firstFailure);
}

template <class TSource, class TTarget> void CollectionBinding<TSource, TTarget>::moveItem(int oldIndex, int newIndex)
{
    const bool isShown = _isShown[oldIndex];
    const int oldTargetIndex = targetIndex(oldIndex);
    _isShown.erase(_isShown.begin() + oldIndex);
    _isShown.insert(_isShown.begin() + newIndex, isShown);
    if (isShown)
        _target.move(oldTargetIndex, targetIndex(newIndex));
}

template <class TSource, class TTarget>
std::optional<TTarget> CollectionBinding<TSource, TTarget>::targetItem(
    const TSource& item, std::exception_ptr& firstFailure) const
{
    try {
        if (!_passes || _passes(item))
            return _convert(item);
    } catch (...) {
        if (!firstFailure)
            firstFailure = std::current_exception();
    }
    return std::nullopt;
}
