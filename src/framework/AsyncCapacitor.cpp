#include <framework/AsyncCapacitor.h>
#include <framework/Delay.h>

using Clock = std::chrono::steady_clock;

Task<bool> AsyncCapacitor::requestExecute()
{
    // Checks again after the wait, because another request may have started the next time window meanwhile.
    while (Clock::now() < _windowEnd) {
        if (!_executeFirst || std::exchange(_isNextRequested, true))
            co_return false;
        co_await windowEnd();
    }
    _windowEnd = Clock::now() + delay;
    _isNextRequested = false;
    if (!_executeFirst)
        co_await windowEnd();
    co_return true;
}

Task<> AsyncCapacitor::windowEnd()
{
    const auto time = std::chrono::ceil<std::chrono::milliseconds>(_windowEnd - Clock::now());
    const auto wait = ::delay(time, _window.get_token());
    try {
        co_await wait;
    } catch (const CanceledError&) { // `endWindow` has ended the window early
    }
}

void AsyncCapacitor::reset()
{
    _windowEnd = {};
    _isNextRequested = false;
}

void AsyncCapacitor::endWindow()
{
    _windowEnd = {};
    std::exchange(_window, {}).request_stop();
}
