#pragma once

#include <framework/Task.h>
#include <toolkit/PointerHub.h>
#include <viewer/DocumentInput.h>

#include <QCursor>
#include <set>

class IDocumentHandler;
class QKeyEvent;

// Handles pointers, wheel and keys in a viewer. Presses, moves and taps are offered to the tool first, then to the
// selector. The remaining input scrolls, zooms and turns pages.
class ViewerInput : public PointerListener {
public:
    explicit ViewerInput(DocumentViewer& viewer) : _viewer(viewer) { }

    // Sets the cursor for the current event. Call it on every move, because each one first resets it to an arrow.
    void showCursor(Qt::CursorShape shape) { _cursor = shape; }

    void pressKey(QKeyEvent& event) const;

    bool pointerPressed(const PointerSample& press) override;
    void pointerMoved(std::span<const PointerSample> samples) override;
    void pointerReleased(const PointerSample& last) override;
    void pointerCanceled(const PointerSample& last) override;
    bool pinched(const PinchStep& step) override;
    bool tapped(const PointerSample& tap) override;
    bool doubleTapped(const PointerSample& tap) override;
    void tapCanceled() override;
    bool wheelTurned(const QWheelEvent& event) override;
    void pointerEntered(const PointerSample& sample) override;
    void pointerHovered(const PointerSample& sample) override;

private:
    using Handling = bool (IDocumentHandler::*)(const DocumentInput&);

    bool offer(Handling process, const DocumentInput& input) const;
    bool scroll(const PointerSample& press);
    void beginTwoFingerGesture(const PointerSample& second);
    void offerMove(const PointerSample& sample);
    const QCursor& penCursor();
    bool addBookmark(const DocumentInput& place) const;
    static Task<> zoomByDoubleTap(QPointer<DocumentViewer> viewer, PointerSample tap);

    DocumentViewer& _viewer;
    std::set<quint32> _scrollingPointers; // pointers that scroll or zoom the pages
    QPointer<QQuickItem> _focusAtPress; // item with the keyboard focus after the last press
    quint32 _stoppingFinger = 0; // id of the last finger whose press stopped a scroll animation
    std::optional<PointerSample> _lastFinger; // last finger that touched the pages, or items on them
    Qt::CursorShape _cursor = Qt::ArrowCursor;
    QCursor _penCursor;
    double _penCursorRatio = 0; // device pixel ratio of `_penCursor`
};
