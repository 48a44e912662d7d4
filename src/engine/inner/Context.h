#pragma once

#include <engine/EngineError.h>
#include <engine/inner/MuPDF.h>

#include <exception>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

// How this room speaks to MuPDF. Nobody outside of it includes what stands in this folder.
namespace rudu::inner {

// This thread's own context. All of them share one glyph cache and real locks.
fz_context* context();

// What MuPDF keeps of one document: its fonts, colour spaces, decoded pictures, … It finds them by what their objects
// say. With one store for all documents, it would look up the object numbers of one document in another, and end in a
// lock that it holds itself.
class Store {
public:
    Store();
    ~Store();
    Store(const Store&) = delete;
    Store& operator=(const Store&) = delete;

    // Called for the document that is being drawn. Only the last few keep what can be read again.
    void keep();
    void leave(); // it is none of them any more
    std::function<void()> emptied; // to let go of whatever else of the document can be read again

private:
    friend class UseStore;
    void empty();

    fz_store* _store;
};

// As long as it lives, this thread works with that store.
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

[[noreturn]] void throwCaught(fz_context* context, const std::source_location& place);

// Runs a group of MuPDF calls and turns their error into an EngineError. MuPDF leaves the group by a long jump: no
// object with a destructor may live in it while MuPDF is called. Keep such objects outside, or split the group: calls
// may nest, and a C++ exception passes through.
template <class F> auto call(F work, std::source_location place = std::source_location::current())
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
        fz_catch(mupdf) throwCaught(mupdf, place);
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

// Owns one reference to a MuPDF object, and lets go of it with the context of whichever thread comes last.
template <auto drop> struct Drop {
    void operator()(auto* object) const { drop(context(), object); }
};
using ObjHold = std::unique_ptr<pdf_obj, Drop<pdf_drop_obj>>;
using BufferHold = std::unique_ptr<fz_buffer, Drop<fz_drop_buffer>>;
using StreamHold = std::unique_ptr<fz_stream, Drop<fz_drop_stream>>;
using DeviceHold = std::unique_ptr<fz_device, Drop<fz_drop_device>>;
using PixmapHold = std::unique_ptr<fz_pixmap, Drop<fz_drop_pixmap>>;

} // namespace rudu::inner
