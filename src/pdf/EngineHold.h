#pragma once

#include <engine/PDFDoc.h>

#include <set>

using Engines = std::set<std::shared_ptr<rudu::PDFDoc>>;

// A document's engine, held by this thread until the object goes. Keep it short: saving and drawing wait for it. Events
// are raised when it is free again, and no coroutine waits while it holds one.
//
// Whoever needs other documents as well takes them here: always in the same order, so that nobody waits in a circle.
class EngineHold {
public:
    explicit EngineHold(std::shared_ptr<rudu::PDFDoc> document, Engines others = {}) : _document(std::move(document))
    {
        others.insert(_document);
        for (const auto& engine : others)
            _locks.emplace_back(engine->mutex());
    }

    rudu::PDFDoc& operator*() const { return *_document; }
    rudu::PDFDoc* operator->() const { return _document.get(); }

private:
    std::shared_ptr<rudu::PDFDoc> _document;
    std::vector<std::unique_lock<std::recursive_mutex>> _locks;
};
