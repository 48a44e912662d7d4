#pragma once

#include <context/documents/IDocumentCommand.h>
#include <document/DataBookmark.h>

// Commands that change the bookmarks (outline) of the document.

class CommandAddBookmark : public IDocumentCommand {
public:
    explicit CommandAddBookmark(std::shared_ptr<DataBookmark> data) : _bookmark(std::move(data)) { }

    const std::shared_ptr<IPdfBookmark>& newBookmark() const { return _bookmark; }

    // Redo adds the same bookmark object again, because later steps refer to it.
    void apply(ICommandDelegate& document) override { _bookmark = document.getPdf()->add(_bookmark); }
    void applyInverse(ICommandDelegate& document) override { document.getPdf()->remove(_bookmark); }

private:
    std::shared_ptr<IPdfBookmark> _bookmark; // a record before the first `apply`, then the bookmark in the document
};

class CommandUpdateBookmark : public IDocumentCommand {
public:
    CommandUpdateBookmark(std::shared_ptr<IPdfBookmark> bookmark, std::shared_ptr<DataBookmark> update)
        : _bookmark(std::move(bookmark)), _update(std::move(update))
    {
    }

    void apply(ICommandDelegate& document) override { _original = document.getPdf()->update(_bookmark, *_update); }
    void applyInverse(ICommandDelegate& document) override { document.getPdf()->update(_bookmark, _original); }

private:
    std::shared_ptr<IPdfBookmark> _bookmark;
    DataBookmark _original; // previous values; set by `apply`
    std::shared_ptr<DataBookmark> _update;
};

class CommandDeleteBookmark : public PermanentCommand {
public:
    explicit CommandDeleteBookmark(std::shared_ptr<IPdfBookmark> bookmark) : _bookmark(std::move(bookmark)) { }

    void apply(ICommandDelegate& document) override { document.getPdf()->remove(_bookmark); }

private:
    std::shared_ptr<IPdfBookmark> _bookmark;
};
