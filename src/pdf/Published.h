#pragma once

#include <memory>
#include <mutex>

// A shared pointer that can be replaced while other threads read it. Readers only wait while the pointer is copied, and
// can keep the old object.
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
        _value.swap(value); // the old value is destroyed after the mutex is unlocked
    }

private:
    mutable std::mutex _mutex;
    std::shared_ptr<T> _value;
};
