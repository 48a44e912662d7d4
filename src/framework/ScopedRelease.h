#pragma once

#include <framework/Failures.h>

#include <functional>
#include <utility>

// RAII guard that calls a function, for example to release a lock, when it is destroyed or when `release` is called.
class [[nodiscard]] ScopedRelease {
public:
    ScopedRelease() = default;
    explicit ScopedRelease(std::function<void()> onRelease) : _onRelease(std::move(onRelease)) { }
    ScopedRelease(ScopedRelease&& other) noexcept : _onRelease(std::exchange(other._onRelease, nullptr)) { }
    ScopedRelease& operator=(ScopedRelease&& other) noexcept
    {
        if (this != &other) {
            runGuarded([this] { release(); });
            _onRelease = std::exchange(other._onRelease, nullptr);
        }
        return *this;
    }
    ~ScopedRelease()
    {
        runGuarded([this] { release(); });
    }

    // Releases the resource now. Further calls and the destructor do nothing.
    void release()
    {
        if (const auto onRelease = std::exchange(_onRelease, nullptr))
            onRelease();
    }

private:
    std::function<void()> _onRelease;
};
