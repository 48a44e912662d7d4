#pragma once

#include <context/documents/IDocumentCommand.h>
#include <document/PageStructureArgs.h>

// Commands that add, delete, move or rotate pages.

class CommandDeletePages : public PermanentCommand {
public:
    explicit CommandDeletePages(PagesDeleteArgs args) : _args(std::move(args)) { }

    bool clearsHistory() const override { return true; }
    void apply(ICommandDelegate& document) override;

private:
    PagesDeleteArgs _args;
};

// Base class of commands that insert consecutive new pages. Undo removes the pages, and redo inserts the same page
// objects again. So later steps that refer to these pages can also be redone.
class InsertPagesCommand : public IDocumentCommand {
public:
    void apply(ICommandDelegate& document) final;
    void applyInverse(ICommandDelegate& document) final;

protected:
    // The pages are inserted before page `beforePage`, or after the last page if there is no such page.
    explicit InsertPagesCommand(quint32 beforePage) : _beforePage(beforePage) { }

    virtual void insert(IPdfDocument& pdf) = 0;
    virtual void notifyInserted(ICommandDelegate& document) = 0;

private:
    quint32 _beforePage;
    std::vector<quint32> _numbers; // page numbers of the new pages
    std::vector<std::shared_ptr<IPdfPage>> _removedPages;
};

class CommandCreatePages : public InsertPagesCommand {
public:
    explicit CommandCreatePages(PagesAddArgs args) : InsertPagesCommand(args.startPage), _args(std::move(args)) { }

protected:
    void insert(IPdfDocument& pdf) override { pdf.createPages(_args); }
    void notifyInserted(ICommandDelegate& document) override
    {
        document.invalidateDocStructure(StructureChangedArgs::create(_args));
    }

private:
    PagesAddArgs _args;
};

class CommandDuplicatePages : public InsertPagesCommand {
public:
    explicit CommandDuplicatePages(PagesDuplicateArgs args)
        : InsertPagesCommand(args.insertBeforePage), _args(std::move(args))
    {
    }

protected:
    void insert(IPdfDocument& pdf) override { pdf.duplicatePages(_args); }
    void notifyInserted(ICommandDelegate& document) override
    {
        document.invalidateDocStructure(StructureChangedArgs::create(_args));
    }

private:
    PagesDuplicateArgs _args;
};

class CommandImportPages : public InsertPagesCommand {
public:
    CommandImportPages(quint32 startPage, std::vector<quint32> pagesToImport, std::shared_ptr<IPdfDocument> source)
        : InsertPagesCommand(startPage), _startPage(startPage), _pagesToImport(std::move(pagesToImport)),
          _source(std::move(source))
    {
    }

protected:
    void insert(IPdfDocument& pdf) override;
    void notifyInserted(ICommandDelegate& document) override;

private:
    quint32 _startPage;
    std::vector<quint32> _pagesToImport;
    std::shared_ptr<IPdfDocument> _source; // released after the import
};

class CommandReorderPages : public IDocumentCommand {
public:
    explicit CommandReorderPages(PagesReorderArgs args) : _args(std::move(args)) { }

    void apply(ICommandDelegate& document) override { reorder(document, _args); }
    void applyInverse(ICommandDelegate& document) override;

private:
    static void reorder(ICommandDelegate& document, const PagesReorderArgs& args);

    PagesReorderArgs _args;
};

class CommandRotatePages : public IDocumentCommand {
public:
    explicit CommandRotatePages(PagesRotateArgs args) : _args(std::move(args)) { }

    void apply(ICommandDelegate& document) override { rotate(document, _args); }
    void applyInverse(ICommandDelegate& document) override;

private:
    static void rotate(ICommandDelegate& document, const PagesRotateArgs& args);

    PagesRotateArgs _args;
};
