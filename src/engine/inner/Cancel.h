#pragma once

#include <engine/inner/Context.h>

#include <atomic>

namespace rudu::inner {

// The way to stop MuPDF from another thread. It looks at the cookie between the steps of its work.
class Cancel {
public:
    void set(bool isCanceled) { std::atomic_ref(_cookie.abort).store(isCanceled); }
    bool isSet() const { return std::atomic_ref(_cookie.abort).load() != 0; }
    fz_cookie* cookie() { return &_cookie; }

private:
    mutable fz_cookie _cookie = {};
};

} // namespace rudu::inner
