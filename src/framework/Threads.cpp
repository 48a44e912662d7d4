#include <framework/Failures.h>
#include <framework/Threads.h>

#include <algorithm>
#include <condition_variable>
#include <csignal>
#include <deque>
#include <fstream>
#include <map>
#include <mutex>
#include <QCoreApplication>
#include <set>
#include <thread>
#include <unistd.h>
#include <vector>

using namespace std::chrono_literals;

namespace {

// Whether the thread is running or ready to run. Otherwise, it waits for a file, a lock or the network.
bool isRunnable(pid_t thread)
{
    std::ifstream file("/proc/self/task/" + std::to_string(thread) + "/stat");
    std::string stat;
    std::getline(file, stat, '\0'); // unlike a stream iterator, does not throw if the thread has ended
    const auto nameEnd = stat.rfind(") ");
    return nameEnd != std::string::npos && stat[nameEnd + 2] == 'R';
}

// Alternate stack for the handlers of fatal signals, which could not run after a stack overflow otherwise. It is a
// reserved part of the thread's own stack.
class SignalStack {
public:
    SignalStack()
    {
        const stack_t stack{.ss_sp = _memory, .ss_flags = 0, .ss_size = sizeof _memory};
        ::sigaltstack(&stack, &_previousStack);
    }
    ~SignalStack() { ::sigaltstack(&_previousStack, nullptr); }
    SignalStack(const SignalStack&) = delete;
    SignalStack& operator=(const SignalStack&) = delete;

private:
    char _memory[64 << 10];
    stack_t _previousStack{};
};

// Thread pool for all kinds of work. Has one thread per core, and more while work is queued because threads are
// blocked. Surplus threads end, as do idle ones.
class Pool {
public:
    void run(std::function<void()> work)
    {
        const std::lock_guard guard(_mutex);
        if (_isClosed) {
            _rejected.push_back(std::move(work));
            return;
        }
        _queue.push_back(std::move(work));
        if (_queue.size() <= _idleCount)
            _hasWork.notify_one();
        else if (_workerCount < _coreCount)
            startWorker();
        else if (!_isWatched)
            _isWatched = start(&Pool::watch);
    }

    // Waits for all work, and for ending threads. Work that is added later never runs, because it would access
    // destroyed objects.
    void close()
    {
        std::unique_lock guard(_mutex);
        _becameIdle.wait(guard, [this] { return isIdle(); });
        _isClosed = true;
        std::thread lastEnded = std::move(_lastEnded);
        guard.unlock();
        if (lastEnded.joinable())
            lastEnded.join();
    }

    bool isBusy()
    {
        const std::lock_guard guard(_mutex);
        return !isIdle();
    }

private:
    bool isIdle() const { return _queue.empty() && _idleCount == _workerCount; }

    void startWorker() { _workerCount += start(&Pool::work); }

    // Returns false if the system cannot create another thread. The existing threads do the work then.
    bool start(void (Pool::*loop)())
    {
        try {
            std::thread thread(loop, this);
            _handles.emplace(thread.get_id(), std::move(thread));
            return true;
        } catch (const std::system_error&) {
            if (_workerCount == 0)
                throw;
            return false;
        }
    }

    // Ends the calling thread, after joining the one that ended before it. After `close`, blocks until the process ends
    // instead, because Qt may already have destroyed the global objects that it needs to clean up a thread.
    void end(std::unique_lock<std::mutex>& guard)
    {
        if (_isClosed)
            _hasWork.wait(guard, [] { return false; });
        std::thread before =
            std::exchange(_lastEnded, std::move(_handles.extract(std::this_thread::get_id()).mapped()));
        guard.unlock();
        if (before.joinable())
            before.join();
    }

    void work()
    {
        const SignalStack signalStack;
        std::unique_lock guard(_mutex);
        _threads.insert(gettid());
        while (_surplusCount == 0 && waitForWork(guard)) {
            auto work = std::move(_queue.front());
            _queue.pop_front();
            guard.unlock();
            runGuarded(std::move(work));
            guard.lock();
        }
        _surplusCount -= std::min(_surplusCount, 1u);
        _threads.erase(gettid());
        --_workerCount;
        if (isIdle())
            _becameIdle.notify_all();
        end(guard);
    }

    // Returns false if there was no work for ten seconds.
    bool waitForWork(std::unique_lock<std::mutex>& guard)
    {
        if (!_queue.empty())
            return true;
        ++_idleCount;
        if (isIdle())
            _becameIdle.notify_all();
        const bool hasWork = _hasWork.wait_for(guard, 10s, [this] { return !_queue.empty(); });
        --_idleCount;
        return hasWork;
    }

    // While work is queued, compares the number of running threads with the number of cores every ten milliseconds.
    // Starts another thread if some are blocked, and ends surplus ones. Returns when the queue is empty, even if
    // threads are still blocked, because an unresponsive network mount can block them for hours.
    void watch()
    {
        std::unique_lock guard(_mutex);
        do {
            const auto threads = _queue.empty() ? std::set<pid_t>() : _threads;
            guard.unlock();
            std::this_thread::sleep_for(10ms);
            const auto running = static_cast<unsigned>(std::ranges::count_if(threads, isRunnable));
            guard.lock();
            _surplusCount = running > _coreCount ? running - _coreCount : 0;
            if (!threads.empty() && _queue.size() > _idleCount && running < _coreCount && _workerCount < maxWorkers)
                startWorker();
        } while (!_queue.empty());
        _surplusCount = 0;
        _isWatched = false;
        end(guard);
    }

    static constexpr unsigned maxWorkers = 200;
    const unsigned _coreCount = std::max(2u, std::thread::hardware_concurrency());

    std::mutex _mutex;
    std::condition_variable _hasWork;
    std::condition_variable _becameIdle;
    std::deque<std::function<void()>> _queue;
    // Never called, but kept, because other objects may point to data that these functions own.
    std::vector<std::function<void()>> _rejected;
    std::set<pid_t> _threads;
    std::map<std::thread::id, std::thread> _handles;
    std::thread _lastEnded; // thread that ended last; the next one that ends joins it
    unsigned _workerCount = 0;
    unsigned _idleCount = 0;
    unsigned _surplusCount = 0;
    bool _isWatched = false;
    bool _isClosed = false;
};

// Never destroyed, because its idle threads still use it.
Pool& pool()
{
    static auto* pool = [] {
        // Called by the destructor of the application object.
        qAddPostRoutine([] { ::pool().close(); });
        return new Pool;
    }();
    return *pool;
}

} // namespace

void runOnPool(std::function<void()> work)
{
    pool().run(std::move(work));
}

bool isPoolBusy()
{
    return pool().isBusy();
}

void closePool()
{
    pool().close();
}

void resumeOn(ThreadKind threadKind, std::coroutine_handle<> coroutine)
{
    threadKind == ThreadKind::Ui ? postToUi(coroutine) : runOnPool(coroutine);
}
