#pragma once

#include <framework/Task.h>

#include <functional>
#include <stop_token>

// One step of a sequence: the producer stores the next element in `result`, or clears `isValid` when there is none.
template <class T> struct AsyncEnumeratorArgs {
    bool isValid = true;
    T result{};
};

// A sequence whose elements are fetched one by one, or in batches, when somebody asks for them: the items of a large
// folder. Steps must not overlap, and the enumerator outlives them.
template <class T> class AsyncEnumerator {
public:
    using Producer = std::function<Task<>(AsyncEnumeratorArgs<T>&)>;

    explicit AsyncEnumerator(Producer producer) : _producer(std::move(producer)) { }

    // The element of the last step.
    const T& current() const { return _current; }

    // False at the end of the sequence.
    Task<bool> moveNext()
    {
        AsyncEnumeratorArgs<T> step;
        co_await _producer(step);
        _current = std::move(step.result);
        co_return step.isValid;
    }

    // The next elements, fewer than `count` only at the end. A cancelled batch drops what it has gathered.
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
