#pragma once

#include <engine/PDFDoc.h>

// Locks the engine of a document until this object is destroyed. Hold the lock only for a short time, because saving
// and drawing wait for it. Do not raise events or await a task while holding it.
class EngineLock {
public:
    explicit EngineLock(std::shared_ptr<rudu::PDFDoc> document)
        : _document(std::move(document)), _lock(_document->mutex())
    {
    }

    rudu::PDFDoc& operator*() const { return *_document; }
    rudu::PDFDoc* operator->() const { return _document.get(); }

private:
    std::shared_ptr<rudu::PDFDoc> _document;
    std::unique_lock<std::recursive_timed_mutex> _lock;
};
