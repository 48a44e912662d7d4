#pragma once

#include <context/documents/IDocumentCommand.h>
#include <document/DataBookmark.h>

// Changes of the outline.

class CommandAddBookmark : public IDocumentCommand {
public:
    explicit CommandAddBookmark(std::shared_ptr<DataBookmark> data) : _bookmark(std::move(data)) { }

    const std::shared_ptr<IPdfBookmark>& newBookmark() const { return _bookmark; }

    // A redo brings back the same bookmark: later steps know it.
    void apply(ICommandDelegate& document) override { _bookmark = document.getPdf()->add(_bookmark); }
    void applyInverse(ICommandDelegate& document) override { document.getPdf()->remove(_bookmark); }

private:
    std::shared_ptr<IPdfBookmark> _bookmark; // a record at first, then the live one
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
    DataBookmark _original; // once applied
    std::shared_ptr<DataBookmark> _update;
};

class CommandDeleteBookmark : public PermanentCommand {
public:
    explicit CommandDeleteBookmark(std::shared_ptr<IPdfBookmark> bookmark) : _bookmark(std::move(bookmark)) { }

    void apply(ICommandDelegate& document) override { document.getPdf()->remove(_bookmark); }

private:
    std::shared_ptr<IPdfBookmark> _bookmark;
};
