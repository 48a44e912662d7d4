#pragma once

#include <framework/Failures.h>

#include <functional>
#include <utility>

// Something held until this object is destroyed, or released earlier: a lock, a slot, whatever must be given back.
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

    // Gives it back now; nothing is left to do for later calls and for the destructor.
    void release()
    {
        if (const auto giveBack = std::exchange(_giveBack, nullptr))
            giveBack();
    }

private:
    std::function<void()> _giveBack;
};
