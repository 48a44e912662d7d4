#pragma once

#include <memory>
#include <mutex>

// An object that one thread replaces whole while others read it: `Published<const Values>`. Readers wait for the copy
// of a pointer, never for the engine, and what they got stays as it was.
template <class T> class Published {
public:
    Published() = default;
    explicit Published(std::shared_ptr<T> value) : _value(std::move(value)) { }

    std::shared_ptr<T> get() const
    {
        const std::lock_guard guard(_mutex);
        return _value;
    }
    void set(std::shared_ptr<T> value)
    {
        const std::lock_guard guard(_mutex);
        _value.swap(value); // the old one goes after the mutex is free again
    }

private:
    mutable std::mutex _mutex;
    std::shared_ptr<T> _value;
};
