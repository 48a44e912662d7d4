#pragma once

#include <engine/EngineError.h>
#include <engine/inner/MuPDF.h>

#include <exception>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

// Access to MuPDF. The headers in this folder are private to the engine.
namespace rudu::inner {

// Returns the MuPDF context of the current thread. All contexts share one glyph cache and a set of locks.
fz_context* context();

// MuPDF's cache for one document: fonts, color spaces, decoded images, … MuPDF finds cached items by comparing PDF
// objects. With a single store for all documents, it would resolve references of one document in another, and deadlock.
class Store {
public:
    Store();
    ~Store();
    Store(const Store&) = delete;
    Store& operator=(const Store&) = delete;

    // Call this when the document is drawn. Empties the stores of all documents except the most recently drawn ones.
    void markAsRecent();
    void removeFromRecent(); // call this before destroying objects that `beforeEmptying` uses
    std::function<void()> beforeEmptying; // called before the store is emptied, to release other caches of the document

private:
    friend class UseStore;
    void empty();

    fz_store* _store;
};

// Makes the current thread use a store during its lifetime.
class UseStore {
public:
    explicit UseStore(fz_store* store) : _previous(std::exchange(context()->store, store)) { }
    explicit UseStore(const Store& store) : UseStore(store._store) { }
    ~UseStore() { context()->store = _previous; }
    UseStore(const UseStore&) = delete;
    UseStore& operator=(const UseStore&) = delete;

private:
    fz_store* _previous;
};

[[noreturn]] void throwCaught(fz_context* context, const std::source_location& location);

// Runs a function that calls MuPDF, and converts MuPDF's errors to an EngineError, or to a StorageError if the file
// could not be read. MuPDF reports errors with longjmp, which skips destructors, so no object with a destructor may
// exist in the function while MuPDF is called. Create such objects outside, or split the function. Calls may be nested,
// and C++ exceptions pass through.
template <class F> auto call(F work, std::source_location location = std::source_location::current())
{
    using Result = std::invoke_result_t<F, fz_context*>;
    fz_context* const mupdf = context();
    std::exception_ptr failure;
    const auto guarded = [&](auto run) {
        fz_try(mupdf)
        {
            try {
                run();
            } catch (...) {
                failure = std::current_exception();
            }
        }
        fz_catch(mupdf) throwCaught(mupdf, location);
        if (failure)
            std::rethrow_exception(failure);
    };
    if constexpr (std::is_void_v<Result>) {
        guarded([&] { work(mupdf); });
    } else {
        static_assert(std::is_trivially_destructible_v<Result>, "a long jump would skip its destructor");
        Result result{};
        guarded([&] { result = work(mupdf); });
        return result;
    }
}

// Deleter that releases a reference to a MuPDF object, with the context of the current thread.
template <auto drop> struct Drop {
    void operator()(auto* object) const { drop(context(), object); }
};
using ObjPtr = std::unique_ptr<pdf_obj, Drop<pdf_drop_obj>>;
using BufferPtr = std::unique_ptr<fz_buffer, Drop<fz_drop_buffer>>;
using StreamPtr = std::unique_ptr<fz_stream, Drop<fz_drop_stream>>;
using DevicePtr = std::unique_ptr<fz_device, Drop<fz_drop_device>>;
using PixmapPtr = std::unique_ptr<fz_pixmap, Drop<fz_drop_pixmap>>;

} // namespace rudu::inner
