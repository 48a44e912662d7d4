#pragma once

#include <document/IPdfDocument.h>

struct StructureChangedArgs;

// What a command works on, and whom it tells what changed. Called on the pool.
class ICommandDelegate {
public:
    virtual ~ICommandDelegate() = default;

    virtual std::shared_ptr<IPdfDocument> pdf() const = 0;
    virtual void invalidatePageAppearance(std::set<quint32> pages) = 0;
    virtual void invalidateDocStructure(StructureChangedArgs args) = 0;
};

// One change of a document, which knows how to take itself back. The editor makes it and runs it on the pool, while no
// other edit runs: first `apply`, then in turns `applyInverse` and `apply`. One that throws has changed nothing.
class IDocumentCommand {
public:
    virtual ~IDocumentCommand() = default;

    virtual bool isUndoable() const { return true; }
    // Older steps name pages and annotations that are no longer what they were.
    virtual bool endsHistory() const { return false; }

    virtual void apply() = 0;
    virtual void applyInverse() = 0;
};
