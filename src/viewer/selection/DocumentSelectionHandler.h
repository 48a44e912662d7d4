#pragma once

#include <document/IPdfAnnotation.h>
#include <document/PageDestination.h>
#include <framework/Event.h>
#include <viewer/IDocumentHandler.h>

#include <QObject>

class IAppContext;

// Selects the tapped annotation. Repeated taps cycle through overlapping annotations, and Control adds to the
// selection. Also follows links, opens form fields, and selects a word on a double tap. This is the `selector` of a
// viewer.
class DocumentSelectionHandler : public QObject, public IDocumentHandler {
    Q_OBJECT

public:
    explicit DocumentSelectionHandler(IAppContext& context) : _context(context) { }

    // Called for links to a position in the same document.
    Event<const PageDestination&> linkFollowed;

    bool processTap(const DocumentInput& tap) override;
    bool processDoubleTap(const DocumentInput& tap) override;

private:
    using Annotations = std::vector<std::shared_ptr<IPdfAnnotation>>;

    static Annotations findHits(const DocumentInput& tap);
    std::shared_ptr<IPdfAnnotation> choose(const Annotations& hits);

    IAppContext& _context;
    Annotations _previousHits;
    std::size_t _cycleCount = 0; // index in `_previousHits` of the last choice, counted from the top
};
