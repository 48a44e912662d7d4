#pragma once

#include <engine/PDFDoc.h>

// A document's engine, held by this thread until the object goes. Keep it short: saving and drawing wait for it. Events
// are raised when it is free again, and no coroutine waits while it holds one.
class EngineHold {
public:
    explicit EngineHold(std::shared_ptr<rudu::PDFDoc> document)
        : _document(std::move(document)), _lock(_document->mutex())
    {
    }

    rudu::PDFDoc& operator*() const { return *_document; }
    rudu::PDFDoc* operator->() const { return _document.get(); }

private:
    std::shared_ptr<rudu::PDFDoc> _document;
    std::unique_lock<std::recursive_timed_mutex> _lock;
};
