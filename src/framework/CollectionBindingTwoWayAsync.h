#pragma once

#include <framework/ObservableCollection.h>
#include <framework/ScopedRelease.h>
#include <framework/Task.h>

// Shows a list of the model in a list that the user can edit. Edits are reported to the callbacks, which change the
// model. Afterwards, the target is aligned with the model again. The source and the target must outlive the binding.
// Destroying the binding leaves the items in the target.
template <class TSource, class TTarget> class CollectionBindingTwoWayAsync {
public:
    using Source = ReadOnlyObservableCollection<TSource>;
    using Target = ObservableCollection<TTarget>;
    using Converter = std::function<TTarget(const TSource&)>;
    using Callback = std::function<Task<>(int, TTarget)>;

    // Edits without a matching callback are not reported, and stay visible until the model changes. Moving or replacing
    // an item is reported as a removal and an addition.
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
    // Source item, and the target item that shows it. The pair is kept while the item is in the source, even if the
    // user has removed it from the target, because drag and drop may insert it again.
    struct Row {
        TTarget target;
        TSource source;
    };

    Task<> report(CollectionChange<TTarget> change)
    {
        // While reports are running, changes of the source are not applied, because they result from an edit that the
        // target already shows. `align` applies them afterwards.
        ++_runningReports;
        const ScopedRelease end([this, lifetime = std::weak_ptr(_lifetime)] {
            // Posted, because a list must not be changed while its subscribers are being notified.
            postToUi([this, lifetime] {
                if (!lifetime.expired() && --_runningReports == 0)
                    align();
            });
        });
        // Copied, because the binding may be destroyed during a wait.
        const Callback onAdded = _onTargetAdded;
        const Callback onRemoved = _onTargetRemoved;
        if (onRemoved)
            for (const TTarget& item : change.oldItems)
                co_await onRemoved(change.oldIndex, item);
        if (onAdded)
            for (const TTarget& item : change.newItems)
                co_await onAdded(change.newIndex++, item);
    }

    // Makes the target match the source, and keeps the items that are already there.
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
    std::shared_ptr<bool> _lifetime = std::make_shared<bool>();
    Subscription _sourceSubscription;
    Subscription _targetSubscription;
};

template <class TSource, class TTarget> void CollectionBindingTwoWayAsync<TSource, TTarget>::align()
{
    _isAligning = true;
    const ScopedRelease end([this] { _isAligning = false; });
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
