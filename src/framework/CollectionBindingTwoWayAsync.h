#pragma once

#include <framework/Hold.h>
#include <framework/ObservableCollectionX.h>
#include <framework/Task.h>

// Shows a list of the model in a list that the user edits. The user's edits are reported to the model's owner, who
// changes the model; what the model then holds is what the list shows. Source and target outlive the binding; when it
// ends, the target keeps its items.
template <class TSource, class TTarget> class CollectionBindingTwoWayAsync {
public:
    using Source = ReadOnlyObservableCollection<TSource>;
    using Target = ObservableCollectionX<TTarget>;
    using Converter = std::function<TTarget(const TSource&)>;
    using Callback = std::function<Task<>(int, TTarget)>;

    // An edit without a callback is not reported, and stays until the model changes. A moved or replaced item is
    // reported as removed and added.
    CollectionBindingTwoWayAsync(
        const Source& source, Target& target, Converter convert, Callback onTargetAdded, Callback onTargetRemoved)
        : _source(source), _target(target), _convert(std::move(convert)), _onTargetAdded(std::move(onTargetAdded)),
          _onTargetRemoved(std::move(onTargetRemoved))
    {
        _target.clear();
        align();
        _sourceSubscription = source.changed.subscribe([this](const auto&) {
            if (_runningReports == 0)
                align();
        });
        _targetSubscription = target.changed.subscribe([this](const auto& change) {
            const bool isReported =
                (_onTargetRemoved && !change.oldItems.empty()) || (_onTargetAdded && !change.newItems.empty());
            if (!_isAligning && isReported)
                report(change).forget();
        });
    }
    CollectionBindingTwoWayAsync(const CollectionBindingTwoWayAsync&) = delete;
    CollectionBindingTwoWayAsync& operator=(const CollectionBindingTwoWayAsync&) = delete;

private:
    // What the target shows for an item of the model. It is kept while the model has the item, also when the user has
    // taken it out of the list, perhaps to drop it elsewhere.
    struct Row {
        TTarget target;
        TSource source;
    };

    Task<> report(CollectionChange<TTarget> change)
    {
        // Until the model has answered, its changes are not shown: they answer what the list shows already. Afterwards
        // the list is aligned in a turn of its own, as nobody may change it while its listeners are being told.
        ++_runningReports;
        const Hold end([this, life = std::weak_ptr(_life)] {
            postToUi([this, life] {
                if (!life.expired() && --_runningReports == 0)
                    align();
            });
        });
        // The binding may end during a wait.
        const Callback onAdded = _onTargetAdded;
        const Callback onRemoved = _onTargetRemoved;
        if (onRemoved)
            for (const TTarget& item : change.oldItems)
                co_await onRemoved(change.oldIndex, item);
        if (onAdded)
            for (const TTarget& item : change.newItems)
                co_await onAdded(change.newIndex++, item);
    }

    // Makes the target show what the source holds, with as few changes as it takes.
    void align();
    void showAt(int index, const TSource& item);
    TTarget rowFor(const TSource& item);

    bool isKnown(const TTarget& target) const
    {
        return std::ranges::any_of(_rows, [&](const Row& row) { return isSameValue(row.target, target); });
    }
    bool isRowOf(const TTarget& target, const TSource& source) const
    {
        return std::ranges::any_of(
            _rows, [&](const Row& row) { return isSameValue(row.target, target) && isSameValue(row.source, source); });
    }

    const Source& _source;
    Target& _target;
    Converter _convert;
    Callback _onTargetAdded;
    Callback _onTargetRemoved;
    std::vector<Row> _rows;
    int _runningReports = 0;
    bool _isAligning = false;
    std::shared_ptr<bool> _life = std::make_shared<bool>();
    Subscription _sourceSubscription;
    Subscription _targetSubscription;
};

template <class TSource, class TTarget> void CollectionBindingTwoWayAsync<TSource, TTarget>::align()
{
    _isAligning = true;
    const Hold end([this] { _isAligning = false; });
    const std::vector<TSource> items = _source.items();
    const int count = static_cast<int>(items.size());

    std::erase_if(_rows, [this](const Row& row) { return !_source.contains(row.source); });
    for (int index = _target.count() - 1; index >= 0; --index)
        if (!isKnown(_target.at(index)))
            _target.removeRange(index, 1);
    for (int index = 0; index < count; ++index)
        showAt(index, items[index]);
    _target.removeRange(count, _target.count() - count);
}

template <class TSource, class TTarget>
void CollectionBindingTwoWayAsync<TSource, TTarget>::showAt(int index, const TSource& item)
{
    int current = index;
    while (current < _target.count() && !isRowOf(_target.at(current), item))
        ++current;
    if (current < _target.count())
        _target.move(current, index);
    else
        _target.insert(index, rowFor(item));
}

template <class TSource, class TTarget>
TTarget CollectionBindingTwoWayAsync<TSource, TTarget>::rowFor(const TSource& item)
{
    for (const Row& row : _rows)
        if (isSameValue(row.source, item) && !_target.contains(row.target))
            return row.target;
    _rows.push_back({_convert(item), item});
    return _rows.back().target;
}
