#pragma once

#include <engine/inner/Context.h>

#include <atomic>
#include <QtGlobal>
#include <utility>

namespace rudu::inner {

// Cancels MuPDF's work from another thread, through a cookie (`fz_cookie`) that MuPDF checks regularly.
class Cancel {
public:
    void set(bool isCanceled) { std::atomic_ref(_cookie.abort).store(isCanceled); }
    bool isSet() const { return std::atomic_ref(_cookie.abort).load() != 0; }
    fz_cookie* cookie() { return &_cookie; }

    // Number of content stream tokens that were read with this cookie. MuPDF resets `progress` in each form XObject, so
    // it is added up here.
    qint64 tokenCount() { return _tokenCount += std::exchange(_cookie.progress, 0); }
    void addTokens(qint64 count) { _tokenCount += count; }
    void resetTokens() { _tokenCount = _cookie.progress = 0; }

private:
    mutable fz_cookie _cookie = {};
    qint64 _tokenCount = 0;
};

} // namespace rudu::inner
