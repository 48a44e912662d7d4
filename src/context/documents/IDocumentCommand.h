#pragma once

#include <document/IPdfDocument.h>

struct StructureChangedArgs;

// What a command works on, and whom it tells what changed. Called on the pool.
class ICommandDelegate {
public:
    virtual ~ICommandDelegate() = default;

    virtual std::shared_ptr<IPdfDocument> getPdf() const = 0;
    virtual void invalidatePageAppearance(std::set<quint32> pages) = 0; // changed annotations tell by themselves
    virtual void invalidateDocStructure(StructureChangedArgs args) = 0;
};

// One change of a document, which knows how to take itself back. It runs on the pool while no other edit does: first
// `apply`, then in turns `applyInverse` and `apply`. One that throws has changed nothing.
class IDocumentCommand {
public:
    virtual ~IDocumentCommand() = default;

    virtual bool isUndoable() const { return true; }
    // Older steps name pages and annotations that are no longer what they were.
    virtual bool endsHistory() const { return false; }

    virtual void apply(ICommandDelegate& document) = 0;
    virtual void applyInverse(ICommandDelegate& document) = 0;
};

// A change that cannot be taken back: it is counted, but no step of the history.
class PermanentCommand : public IDocumentCommand {
public:
    bool isUndoable() const final { return false; }
    void applyInverse(ICommandDelegate&) final
    {
        throw InvalidOperationError(QStringLiteral("This change cannot be undone."));
    }
};

// Exchanges what it holds with what the document has: to take it back is to do it again.
class ExchangeCommand : public IDocumentCommand {
public:
    void applyInverse(ICommandDelegate& document) final { apply(document); }
};

// Several changes as one step. They are taken back in the opposite order, also those that went well before one failed.
class CommandSequence : public IDocumentCommand {
public:
    using Commands = std::vector<std::shared_ptr<IDocumentCommand>>;

    explicit CommandSequence(Commands commands) : _commands(std::move(commands)) { }

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override;

private:
    Commands _commands;
};
