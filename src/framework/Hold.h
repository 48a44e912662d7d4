#pragma once

#include <framework/Failures.h>

#include <functional>
#include <utility>

// Keeps a lock, a slot or a similar resource until this object is destroyed, or until `release` is called.
class [[nodiscard]] Hold {
public:
    Hold() = default;
    explicit Hold(std::function<void()> giveBack) : _giveBack(std::move(giveBack)) { }
    Hold(Hold&& other) noexcept : _giveBack(std::exchange(other._giveBack, nullptr)) { }
    Hold& operator=(Hold&& other) noexcept
    {
        if (this != &other) {
            runGuarded([this] { release(); });
            _giveBack = std::exchange(other._giveBack, nullptr);
        }
        return *this;
    }
    ~Hold()
    {
        runGuarded([this] { release(); });
    }

    // Releases the resource now. Further calls and the destructor do nothing.
    void release()
    {
        if (const auto giveBack = std::exchange(_giveBack, nullptr))
            giveBack();
    }

private:
    std::function<void()> _giveBack;
};
