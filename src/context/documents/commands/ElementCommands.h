#pragma once

#include <context/documents/IDocumentCommand.h>
#include <document/DataAnnotationBase.h>
#include <document/ElementChangeArgs.h>
#include <framework/Range.h>

// Commands that change annotations and other page elements.

using PdfElements = IPdfDocument::Elements;

// Empty command, for the first step of the history.
class CommandStub : public IDocumentCommand {
public:
    void apply(ICommandDelegate&) override { }
    void applyInverse(ICommandDelegate&) override { }
};

class CommandAddElements : public IDocumentCommand {
public:
    using MakeRecords = std::function<PdfElements()>;

    explicit CommandAddElements(MakeRecords makeRecords) : _makeRecords(std::move(makeRecords)) { }

    const PdfElements& newElements() const { return _elements; } // live elements; empty before `apply`

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override { document.getPdf()->detachElements(_elements); }

private:
    MakeRecords _makeRecords; // null after the first `apply`
    PdfElements _elements;
};

// Sets the scale of pages or of regions on them, replaces the previous one, and updates the measurements there.
class CommandCalibratePages : public IDocumentCommand {
public:
    explicit CommandCalibratePages(PdfElements viewports) : _viewports(std::move(viewports)) { }

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override;

private:
    PdfElements _viewports; // records before the first `apply`, then the viewports in the document
    PdfElements _replaced;
    std::vector<std::shared_ptr<DataPageElementBase>> _measured; // previous state of the measured shapes
};

class CommandRemoveElements : public IDocumentCommand {
public:
    explicit CommandRemoveElements(const PdfElements& elements);

    void apply(ICommandDelegate& document) override { document.getPdf()->detachElements(_elements); }
    void applyInverse(ICommandDelegate& document) override { document.getPdf()->attachElements(_elements); }

private:
    PdfElements _elements;
};

class CommandTransformElements : public IDocumentCommand {
public:
    CommandTransformElements(PdfElements elements, const Matrix2D& matrix)
        : _elements(std::move(elements)), _matrix(matrix)
    {
    }

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override;

private:
    PdfElements _elements;
    Matrix2D _matrix;
    IPdfDocument::Measures _measures; // previous scales of elements that were moved to a region with another scale
};

class CommandUpdateElements : public ExchangeCommand {
public:
    using Records = std::vector<std::shared_ptr<DataPageElementBase>>;

    CommandUpdateElements(PdfElements elements, Records newData)
        : _elements(std::move(elements)), _data(std::move(newData))
    {
    }

    void apply(ICommandDelegate& document) override;

private:
    PdfElements _elements;
    Records _data;
};

class CommandUpdateAnnotations : public IDocumentCommand {
public:
    using Records = std::vector<std::shared_ptr<DataAnnotationBase>>;

    explicit CommandUpdateAnnotations(const std::function<Records()>& makeUpdates);

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override { document.getPdf()->update(_originals); }

private:
    Records _originals;
    Records _updates;
};

class CommandEditAnnots : public ExchangeCommand {
public:
    using Changes = std::vector<std::shared_ptr<const IAnnotEditArgs>>;

    explicit CommandEditAnnots(Changes changes) : _changes(std::move(changes)) { }

    void apply(ICommandDelegate& document) override;

private:
    Changes _changes;
};

class CommandMoveElements : public IDocumentCommand {
public:
    using Requests = std::vector<ElementMoveRequest>;

    CommandMoveElements(const PdfElements& elements, quint32 targetPage, const Point2D& offset);
    explicit CommandMoveElements(Requests requests) : _requests(std::move(requests)) { }

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override { document.getPdf()->moveElements(_inverseRequests); }

private:
    Requests _requests; // each moves its element to the top of the z-order of the target page
    Requests _inverseRequests;
};

class CommandModifyLine : public ExchangeCommand {
public:
    CommandModifyLine(std::shared_ptr<IPdfLine> markup, const Line2D& line)
        : _markup(std::move(markup)), _line(line) { }

    void apply(ICommandDelegate& document) override;

private:
    std::shared_ptr<IPdfLine> _markup;
    Line2D _line;
    std::shared_ptr<DataPageElementBase> _measured; // restores the scale, which the edit may have changed
};

class CommandModifyPolygon : public ExchangeCommand {
public:
    CommandModifyPolygon(std::shared_ptr<IPdfPolygon> markup, Polygon2D shape)
        : _markup(std::move(markup)), _shape(std::move(shape))
    {
    }

    void apply(ICommandDelegate& document) override;

private:
    std::shared_ptr<IPdfPolygon> _markup;
    Polygon2D _shape;
    std::shared_ptr<DataPageElementBase> _measured; // restores the scale, which the edit may have changed
};

class CommandClearPageAnnotations : public IDocumentCommand {
public:
    explicit CommandClearPageAnnotations(Range<quint32> pages) : _pages(pages) { }

    void apply(ICommandDelegate& document) override;
    void applyInverse(ICommandDelegate& document) override { document.getPdf()->attachElements(_removed); }

private:
    Range<quint32> _pages;
    PdfElements _removed;
};

class CommandFlattenAnnotations : public PermanentCommand {
public:
    explicit CommandFlattenAnnotations(std::vector<std::shared_ptr<IPdfAnnotation>> annotations)
        : _annotations(std::move(annotations))
    {
    }

    bool clearsHistory() const override { return true; }
    void apply(ICommandDelegate& document) override { document.getPdf()->flattenAnnotations(_annotations); }

private:
    std::vector<std::shared_ptr<IPdfAnnotation>> _annotations;
};

class CommandFlattenPage : public PermanentCommand {
public:
    CommandFlattenPage(Range<quint32> pages, bool includeForms) : _pages(pages), _includeForms(includeForms) { }

    bool clearsHistory() const override { return true; }
    void apply(ICommandDelegate& document) override;

private:
    Range<quint32> _pages;
    bool _includeForms;
};

// Imports annotations and form field values from an XFDF file.
class CommandImportXfdf : public PermanentCommand {
public:
    explicit CommandImportXfdf(QByteArray content) : _content(std::move(content)) { }

    void apply(ICommandDelegate& document) override;
    // Returns how many annotations were skipped because their pages do not exist.
    int skippedCount() const { return _skippedCount; }

private:
    QByteArray _content;
    int _skippedCount = 0;
};
