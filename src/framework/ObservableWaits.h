#pragma once

#include <framework/NotifyBase.h>
#include <framework/Task.h>

#include <algorithm>
#include <concepts>
#include <stop_token>

// Functions that wait until an observable value reaches or leaves a state:
//
//     const auto state = co_await whileIs(document->savingState, LoadingState::Loading);
//
// They return the value that ended the wait, and throw CanceledError if the token is canceled. The observable must
// outlive the wait.

template <class O> using ObservedValue = std::decay_t<decltype(std::declval<const O&>().value())>;

// Waits until the predicate returns true.
template <class O, std::predicate<const ObservedValue<O>&> P>
Task<ObservedValue<O>> when(const O& observable, P predicate, std::stop_token token = {})
{
    co_await toUi();
    throwIfCancellationRequested(token);
    const TaskSource<ObservedValue<O>> outcome;
    const auto test = [&](const auto&...) {
        try {
            if (predicate(observable.value()))
                outcome.complete(observable.value());
        } catch (...) {
            outcome.fail(std::current_exception());
        }
    };
    const std::stop_callback onCancel(token, [&] { outcome.cancel(); });
    const auto subscription = observable.changed.subscribe(test);
    test();
    co_return co_await outcome.task();
}

// Waits until the value is one of `expectedValues`.
template <class O>
Task<ObservedValue<O>> whenAny(
    const O& observable, std::vector<ObservedValue<O>> expectedValues, std::stop_token token = {})
{
    const auto isExpected = [expected = std::move(expectedValues)](const ObservedValue<O>& value) {
        return std::ranges::any_of(expected, [&](const auto& other) { return isSameValue(other, value); });
    };
    return when(observable, isExpected, std::move(token));
}

// Waits until the value is none of `values`.
template <class O>
Task<ObservedValue<O>> whileAny(const O& observable, std::vector<ObservedValue<O>> values, std::stop_token token = {})
{
    const auto isOther = [values = std::move(values)](const ObservedValue<O>& value) {
        return std::ranges::none_of(values, [&](const auto& other) { return isSameValue(other, value); });
    };
    return when(observable, isOther, std::move(token));
}

template <class O>
Task<ObservedValue<O>> when(const O& observable, ObservedValue<O> expected, std::stop_token token = {})
{
    return whenAny(observable, {std::move(expected)}, std::move(token));
}

template <class O>
Task<ObservedValue<O>> whileIs(const O& observable, ObservedValue<O> value, std::stop_token token = {})
{
    return whileAny(observable, {std::move(value)}, std::move(token));
}
