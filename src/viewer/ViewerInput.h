#pragma once

#include <framework/Task.h>
#include <toolkit/PointerHub.h>
#include <viewer/DocumentInput.h>

#include <QCursor>
#include <set>

class IDocumentHandler;
class QKeyEvent;

// What pointers, wheel and keys do in a viewer. The tool gets every event first, then the selector; what neither wants
// scrolls, zooms and turns pages.
class ViewerInput : public PointerListener {
public:
    explicit ViewerInput(DocumentViewer& viewer) : _viewer(viewer) { }

    // For the event that is being offered: whoever wants another cursor than the arrow asks for it with each move.
    void showCursor(Qt::CursorShape shape) { _cursor = shape; }
    void resetCursor();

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
    void joinFingers(const PointerSample& second);
    void offerMove(const PointerSample& sample);
    const QCursor& tipCursor();
    bool addBookmark(const DocumentInput& place) const;
    static Task<> zoomByDoubleTap(QPointer<DocumentViewer> viewer, PointerSample tap);

    DocumentViewer& _viewer;
    std::set<quint32> _scrollingPointers; // those that nobody else wanted
    QPointer<QQuickItem> _keysAtPress; // who had them
    quint32 _catcher = 0; // the finger that stopped the pages last
    std::optional<PointerSample> _lastFinger; // that has come down on the pages, or on what lies there
    Qt::CursorShape _cursor = Qt::ArrowCursor;
    QCursor _tip; // for a pen that would write
    double _tipRatio = 0; // that it was made for
};
