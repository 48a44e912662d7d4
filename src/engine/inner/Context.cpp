#include <engine/inner/Context.h>

#include <engine/Library.h>

#include <array>
#include <atomic>
#include <cstdlib>
#include <mutex>
#include <QLoggingCategory>
#include <thread>
#include <vector>

Q_LOGGING_CATEGORY(engineLog, "quillmark.engine", QtWarningMsg)

namespace rudu {

namespace {

// A spinlock that yields. While drawing, all threads take MuPDF's locks for each glyph and path, but hold them only
// briefly, to change a reference count or to look something up. With mutexes, which suspend the thread, eight threads
// draw a map half as fast and need twice the CPU time.
class alignas(64) SpinLock {
public:
    void lock()
    {
        while (_isTaken.test_and_set(std::memory_order_acquire))
            do
                std::this_thread::yield();
            while (_isTaken.test(std::memory_order_relaxed));
    }
    void unlock() { _isTaken.clear(std::memory_order_release); }

private:
    std::atomic_flag _isTaken;
};

struct Locks {
    std::array<SpinLock, FZ_LOCK_MAX> locks;
    fz_locks_context functions = {this,
        [](void* self, int lock) { static_cast<Locks*>(self)->locks.at(std::size_t(lock)).lock(); },
        [](void* self, int lock) { static_cast<Locks*>(self)->locks.at(std::size_t(lock)).unlock(); }};
};

// Makes MuPDF decode images completely, unless that would take too much memory. By default, it would decode an image
// again for each tile of the page, from the top of the image to the part that the tile shows.
void decodeCompletely(void*, int width, int height, int log2OfReduction, fz_irect* part)
{
    constexpr qint64 maxPixels = 32'000'000;
    if ((qint64(width) >> log2OfReduction) * (height >> log2OfReduction) <= maxPixels)
        *part = {0, 0, width, height};
}

// A damaged image may request more memory than there is. Because Linux overcommits memory, the allocation would
// succeed, and the OOM killer would end the program later.
bool isTooLarge(std::size_t size)
{
    constexpr std::size_t maxBlockSize = 1 << 30;
    return size > maxBlockSize;
}

constexpr fz_alloc_context allocator = {nullptr,
    [](void*, std::size_t size) { return isTooLarge(size) ? nullptr : std::malloc(size); },
    [](void*, void* block, std::size_t size) { return isTooLarge(size) ? nullptr : std::realloc(block, size); },
    [](void*, void* block) { std::free(block); }};

fz_context* newRootContext()
{
    // OpenJPEG is by far the slowest image decoder, and uses a single core unless this variable is set.
    if (!qEnvironmentVariableIsSet("OPJ_NUM_THREADS"))
        qputenv("OPJ_NUM_THREADS", "ALL_CPUS");

    static auto* const locks = new Locks;
    fz_context* const root = fz_new_context(&allocator, &locks->functions, FZ_STORE_DEFAULT);
    if (!root)
        throw EngineError(EngineError::Code::Generic, QStringLiteral("context"),
            QStringLiteral(
                "The PDF engine could not start. Its library has another version, or there is not enough memory."));
    // MuPDF prints many messages for damaged files. Relevant errors are thrown anyway, so these are only logged for
    // debugging.
    const auto log = [](void*, const char* message) { qCDebug(engineLog) << message; };
    fz_set_warning_callback(root, log, nullptr);
    fz_set_error_callback(root, log, nullptr);
    fz_tune_image_decode(root, decodeCompletely, nullptr);
    return root;
}

// Never destroyed, because documents in static objects may be destroyed later.
fz_context* rootContext()
{
    static fz_context* const root = newRootContext();
    return root;
}

thread_local fz_context* threadContext = nullptr;

struct ThreadContextGuard {
    ~ThreadContextGuard()
    {
        fz_drop_context(threadContext);
        threadContext = nullptr;
    }
};

EngineError::Code codeOf(int caught)
{
    switch (caught) {
    case FZ_ERROR_SYSTEM:
        return EngineError::Code::Memory;
    case FZ_ERROR_SYNTAX:
        return EngineError::Code::Syntax;
    case FZ_ERROR_ABORT:
        return EngineError::Code::Canceled;
    default:
        return EngineError::Code::Generic;
    }
}

// Stores of the most recently drawn documents, the latest one at the end.
struct RecentStores {
    std::mutex mutex;
    std::vector<inner::Store*> stores;
};

RecentStores& recentStores()
{
    static auto* const recent = new RecentStores; // never destroyed, like the root context
    return *recent;
}

} // namespace

void initialize()
{
    rootContext();
}

fz_context* inner::context()
{
    if (!threadContext) {
        thread_local const ThreadContextGuard guard;
        threadContext = fz_clone_context(rootContext());
        if (!threadContext)
            throw EngineError(EngineError::Code::Memory, QStringLiteral("context"), QStringLiteral("Out of memory."));
    }
    return threadContext;
}

// The limit of 100 MB is enough for the decoded images of about ten scanned pages.
inner::Store::Store()
    : _store(call([](fz_context* context) {
          fz_store* const present = context->store;
          fz_new_store_context(context, 100 << 20);
          return std::exchange(context->store, present);
      }))
{
}

void inner::Store::removeFromRecent()
{
    RecentStores& recent = recentStores();
    const std::lock_guard lock(recent.mutex);
    std::erase(recent.stores, this);
}

inner::Store::~Store()
{
    removeFromRecent();
    const UseStore use(*this);
    fz_drop_store_context(context());
}

void inner::Store::markAsRecent()
{
    constexpr std::size_t maxCount = 2; // two documents can be shown side by side
    RecentStores& recent = recentStores();
    const std::lock_guard lock(recent.mutex);
    if (!recent.stores.empty() && recent.stores.back() == this)
        return;
    std::erase(recent.stores, this);
    recent.stores.push_back(this);
    if (recent.stores.size() <= maxCount)
        return;
    recent.stores.front()->empty();
    recent.stores.erase(recent.stores.begin());
}

void inner::Store::empty()
{
    if (beforeEmptying)
        beforeEmptying();
    const UseStore use(*this);
    fz_shrink_store(context(), 0);
}

void inner::throwCaught(fz_context* context, const std::source_location& location)
{
    const auto message = QString::fromUtf8(fz_caught_message(context));
    if (fz_caught(context) == FZ_ERROR_TRYLATER) // the file could not be read, but it is not damaged
        throw StorageError(message);
    throw EngineError(codeOf(fz_caught(context)), QStringLiteral("mupdf"), message, location);
}

} // namespace rudu
