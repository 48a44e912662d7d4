#pragma once

#include <document/IPdfDocument.h>

struct StructureChangedArgs;

// Callback interface of the commands. Provides the document, and is notified of their changes. Called on the pool.
class ICommandDelegate {
public:
    virtual ~ICommandDelegate() = default;

    virtual std::shared_ptr<IPdfDocument> getPdf() const = 0;
    // Call this after changing the content of pages. Annotations report their changes themselves.
    virtual void invalidatePageAppearance(std::set<quint32> pages) = 0;
    virtual void invalidateDocStructure(StructureChangedArgs args) = 0;
};

// Edit of a document. Runs on the pool, and never at the same time as another edit. `apply` is called first. After
// that, `applyInverse` and `apply` alternate, for undo and redo. A function that throws must leave the document
// unchanged.
class IDocumentCommand {
public:
    virtual ~IDocumentCommand() = default;

    virtual bool isUndoable() const { return true; }
    // Whether the edit clears the history, because older steps refer to pages or annotations that it removes or
    // changes.
    virtual bool clearsHistory() const { return false; }

    virtual void apply(ICommandDelegate& document) = 0;
    virtual void applyInverse(ICommandDelegate& document) = 0;
};

// Edit that cannot be undone. It counts as a change, but is not added to the history.
class PermanentCommand : public IDocumentCommand {
public:
    bool isUndoable() const final { return false; }
    void applyInverse(ICommandDelegate&) final
    {
        throw InvalidOperationError(QStringLiteral("This change cannot be undone."));
    }
};

// Edit that swaps its own values with those in the document, so that applying it again undoes it.
class ExchangeCommand : public IDocumentCommand {
public:
    void applyInverse(ICommandDelegate& document) final { apply(document); }
};

// Several edits as one undo step. Undo runs them in reverse order. If one fails, those before it are rolled back.
class CommandSequence : public IDocumentCommand {
public:
    using Commands = std::vector<std::shared_ptr<IDocumentCommand>>;

    explicit CommandSequence(Commands commands) : _commands(std::move(commands)) { }

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override;

private:
    Commands _commands;
};
