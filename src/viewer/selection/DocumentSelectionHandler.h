#pragma once

#include <document/IPdfAnnotation.h>
#include <document/PageDestination.h>
#include <framework/Event.h>
#include <viewer/IDocumentHandler.h>

#include <QObject>

class IAppContext;

// Selects what is tapped: an annotation, with repeated taps the next one below it, with Control one more. Follows
// links, opens form fields, and selects the word under a double tap. It is the selector of a viewer.
class DocumentSelectionHandler : public QObject, public IDocumentHandler {
    Q_OBJECT

public:
    explicit DocumentSelectionHandler(IAppContext& context) : _context(context) { }

    // A link leads to that place of the document.
    Event<const PageDestination&> linkFollowed;

    bool processTap(const DocumentInput& tap) override;
    bool processDoubleTap(const DocumentInput& tap) override;

private:
    using Annotations = std::vector<std::shared_ptr<IPdfAnnotation>>;

    static Annotations findHits(const DocumentInput& tap);
    std::shared_ptr<IPdfAnnotation> choose(const Annotations& hits);

    IAppContext& _context;
    Annotations _previousHits;
    std::size_t _cycleCount = 0; // how often the same ones were tapped again
};
