#pragma once

#include <framework/Task.h>

#include <functional>
#include <stop_token>

// The producer of an AsyncEnumerator stores the next element in `result`, or clears `isValid` at the end of the
// sequence.
template <class T> struct AsyncEnumeratorArgs {
    bool isValid = true;
    T result{};
};

// Sequence whose elements are fetched on demand, one by one or in batches, such as the items of a large folder. Call
// `moveNext` only after the previous call has finished, and keep the enumerator until then.
template <class T> class AsyncEnumerator {
public:
    using Producer = std::function<Task<>(AsyncEnumeratorArgs<T>&)>;

    explicit AsyncEnumerator(Producer producer) : _producer(std::move(producer)) { }

    // Returns the element that `moveNext` has fetched last.
    const T& current() const { return _current; }

    // Fetches the next element. Returns false at the end of the sequence.
    Task<bool> moveNext()
    {
        AsyncEnumeratorArgs<T> step;
        co_await _producer(step);
        _current = std::move(step.result);
        co_return step.isValid;
    }

    // Returns the next elements; fewer than `count` only at the end of the sequence. Cancellation discards the elements
    // that this call has already fetched.
    Task<std::vector<T>> moveNext(quint32 count, std::stop_token token = {})
    {
        std::vector<T> batch;
        while (batch.size() < count && co_await moveNext()) {
            throwIfCancellationRequested(token);
            batch.push_back(_current);
        }
        co_return batch;
    }

private:
    Producer _producer;
    T _current{};
};
