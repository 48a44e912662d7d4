#include <viewer/ViewerInput.h>

#include <document/DocumentExtensions.h>
#include <framework/Delay.h>
#include <framework/Logger.h>
#include <toolkit/PenTip.h>
#include <viewer/DocumentViewer.h>
#include <viewer/forms/DocumentFormLayer.h>
#include <viewer/tools/BookmarkTool.h>

#include <QPainter>
#include <QPixmap>

using namespace std::chrono_literals;

bool ViewerInput::offer(Handling process, const DocumentInput& input) const
{
    const auto tool = _viewer.tool(); // a copy, because the handler may replace the tool
    for (auto* handler : {tool.get(), dynamic_cast<IDocumentHandler*>(_viewer.selector())}) {
        try {
            if (handler && (handler->*process)(input))
                return true;
        } catch (...) {
            Logger::write(std::current_exception(), true); // continue with the next handler
        }
    }
    return false;
}

bool ViewerInput::pointerPressed(const PointerSample& press)
{
    // A finger that does not draw may belong to a resting hand, so it takes the keyboard focus only when it is
    // released.
    if (press.type != PointerType::Touch || _viewer.useTouchToAnnotate())
        _viewer.forceActiveFocus(Qt::MouseFocusReason);
    _focusAtPress = _viewer.window()->activeFocusItem();
    _viewer.load(); // in case `switchTo` has not loaded the document yet
    auto* const layout = _viewer.layout();
    if (layout && layout->stop() && press.type == PointerType::Touch)
        _stoppingFinger = press.pointerId;
    const auto& document = _viewer.document();
    const bool isOpen = document && document->loadingState.value() == DocLoadingState::Opened;
    const bool isUsedButton = press.buttons & (Qt::LeftButton | Qt::RightButton); // ignore accidental middle clicks
    const DocumentInput input(_viewer, press);
    if (isOpen && isUsedButton && offer(&IDocumentHandler::processPointerPressed, input)) {
        _viewer.hideAllForms();
        if (_viewer.tool() && _viewer.tool()->isWriting() && !input.isSelecting()) {
            _viewer.selectNone();
            _viewer.setIncludeAnnotations(true); // otherwise the ink would disappear after the stroke
            document->prepareEdits().forget();
        }
        return true;
    }
    return scroll(press);
}

bool ViewerInput::scroll(const PointerSample& press)
{
    if (!_viewer.layout() || !_viewer.layout()->navigation().pointerPressed(press))
        return false;
    _scrollingPointers.insert(press.pointerId);
    return true;
}

// If two fingers touch the pages at almost the same time, both scroll and zoom, even where a single finger would draw
// or move the selection. Cancels what the first finger has begun.
void ViewerInput::beginTwoFingerGesture(const PointerSample& second)
{
    constexpr quint64 togetherMs = 100;
    if (_lastFinger && _lastFinger->pointerId == second.pointerId)
        return; // the same finger has left the pages and returned
    const auto first = std::exchange(_lastFinger, second);
    if (!first || second.timestampMs > first->timestampMs + togetherMs)
        return;
    const auto captureFinger = [this](const PointerSample& finger) {
        return _scrollingPointers.contains(finger.pointerId)
            || (PointerHub::of(*_viewer.window()).capture(finger.pointerId, *this) && scroll(finger));
    };
    if (captureFinger(*first))
        captureFinger(second);
}

void ViewerInput::pointerMoved(std::span<const PointerSample> samples)
{
    const PointerSample& latest = samples.back();
    if (_viewer.layout() && _scrollingPointers.contains(latest.pointerId))
        _viewer.layout()->navigation().pointerMoved(samples);
    else
        offerMove(latest);
}

void ViewerInput::pointerEntered(const PointerSample& sample)
{
    if (sample.type == PointerType::Touch)
        beginTwoFingerGesture(sample);
    if (sample.type != PointerType::Pen || !_viewer.isWriting(sample))
        return;
    _viewer.endEditing();
    if (_viewer.document())
        _viewer.document()->prepareEdits().forget();
}

void ViewerInput::pointerHovered(const PointerSample& sample)
{
    offerMove(sample);
}

void ViewerInput::offerMove(const PointerSample& sample)
{
    _cursor = Qt::ArrowCursor;
    offer(&IDocumentHandler::processPointerMoved, {_viewer, sample});
    const bool isWritingPen =
        sample.type == PointerType::Pen && _cursor == Qt::ArrowCursor && _viewer.isWriting(sample);
    const QCursor cursor = isWritingPen ? penCursor() : QCursor(_cursor);
    if (cursor != _viewer.cursor())
        _viewer.setCursor(cursor);
}

// Returns a dot as cursor. Some desktops move the mouse pointer along with the pen, and an arrow would cover the
// writing.
const QCursor& ViewerInput::penCursor()
{
    const double ratio = _viewer.dpiScaleFactor();
    if (ratio == std::exchange(_penCursorRatio, ratio))
        return _penCursor;
    QPixmap dot(QSizeF(PenTip::size * ratio, PenTip::size * ratio).toSize());
    dot.setDevicePixelRatio(ratio);
    dot.fill(Qt::transparent);
    QPainter painter(&dot);
    PenTip::draw(painter);
    painter.end();
    return _penCursor = QCursor(dot);
}

void ViewerInput::pointerReleased(const PointerSample& last)
{
    // Does not take the focus from an item that received it after the press, such as a dialog.
    const bool isSame = !_focusAtPress || _focusAtPress == _viewer.window()->activeFocusItem();
    if (last.type == PointerType::Touch && isSame && _viewer.isEnabled())
        _viewer.forceActiveFocus(Qt::MouseFocusReason);
    if (_scrollingPointers.erase(last.pointerId) > 0 && _viewer.layout())
        _viewer.layout()->navigation().pointerReleased(last);
}

void ViewerInput::pointerCanceled(const PointerSample& last)
{
    if (_scrollingPointers.erase(last.pointerId) > 0 && _viewer.layout())
        _viewer.layout()->navigation().pointerCanceled(last);
}

bool ViewerInput::pinched(const PinchStep& step)
{
    const bool isTouchpad = _scrollingPointers.empty();
    return _viewer.layout() && (isTouchpad || _scrollingPointers.size() > 1)
        && _viewer.layout()->navigation().pinched(step);
}

bool ViewerInput::tapped(const PointerSample& tap)
{
    _viewer.forms().beginTap();
    if (tap.pointerId == _stoppingFinger)
        return true; // the tap was only meant to stop the scrolling
    if (_viewer.layout() && offer(&IDocumentHandler::processTap, DocumentInput::fromTap(_viewer, tap))) {
        if (!_viewer.isWriting(tap)) // a finger may select something by accident, and the pen must still write there
            _viewer.letPenWriteOnSelection();
        return true;
    }
    _viewer.hideAllForms();
    return false;
}

void ViewerInput::tapCanceled()
{
    _viewer.forms().retractTap();
}

bool ViewerInput::doubleTapped(const PointerSample& tap)
{
    const DocumentInput input = DocumentInput::fromTap(_viewer, tap);
    if (input.page() && _viewer.forms().isNextField(input.page(), input.pageRegion()))
        return tapped(tap); // quick taps on two neighboring fields are not a double tap
    _viewer.forms().retractTap(); // the first tap may have changed a form field nearby
    if (offer(&IDocumentHandler::processDoubleTap, input))
        return true;
    if (!input.page())
        return false;
    if (_viewer.doubleTapAction() == DoubleTapAction::Bookmark)
        return addBookmark(input);
    if (_viewer.doubleTapAction() != DoubleTapAction::Zoom)
        return false;
    if (!_viewer.zoomToSelection())
        zoomByDoubleTap(&_viewer, tap).forget();
    return true;
}

bool ViewerInput::addBookmark(const DocumentInput& place) const
{
    if (!_viewer.context())
        return false;
    BookmarkTool tool(*_viewer.context());
    tool.touchEnabledOverride = true;
    const bool isHandled = tool.processDoubleTap(place);
    if (isHandled)
        _viewer.selectNone();
    return isHandled;
}

Task<> ViewerInput::zoomByDoubleTap(QPointer<DocumentViewer> viewer, PointerSample tap)
{
    co_await delay(125ms);
    if (viewer && viewer->layout())
        viewer->layout()->processDoubleTap(tap);
}

bool ViewerInput::wheelTurned(const QWheelEvent& event)
{
    return _viewer.layout() && _viewer.layout()->navigation().wheelTurned(event);
}

void ViewerInput::pressKey(QKeyEvent& event) const
{
    constexpr double line = 48;
    constexpr double far = 1e9;
    constexpr auto shortcutModifiers = Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;
    if (event.key() == Qt::Key_Escape && (_viewer.cancelInteraction() || _viewer.selectNone()))
        return;
    if (event.key() == Qt::Key_Escape && !_viewer.hasActiveFocus()) // the focus is in a form field on a page
        return _viewer.endEditing();
    auto* const layout = _viewer.layout();
    if (!layout || layout->isSuspended() || event.modifiers() & shortcutModifiers) {
        event.ignore();
        return;
    }
    constexpr std::array pageKeys = {Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Home, Qt::Key_End};
    if (!_viewer.hasActiveFocus() && std::ranges::count(pageKeys, event.key()))
        _viewer.endEditing(); // otherwise the space bar would still change a form field that is out of view
    const int all = static_cast<int>(_viewer.pages().size());
    const Point2D position = layout->viewport().start();
    const auto scroll = [&](const Point2D& offset, int screens) {
        const Point2D target = layout->limit(position + offset);
        if (!target.equalTo(position, 0.5))
            return layout->goTo(target, true);
        if (event.isAutoRepeat())
            return; // a held key stops at the end of the page
        const int page = layout->currentPage();
        layout->turnPages(screens);
        // Scrolling up continues at the bottom of the previous page.
        if (screens == -1 && offset.y < 0 && layout->currentPage() != page)
            layout->goTo({layout->viewport().minX(), far}, false);
    };
    // The left and right keys scroll sideways on a page that does not fit next to the menu, and otherwise turn pages.
    // They do not scroll a narrower page out from under an open panel. If the current page is fitted to the width, they
    // always turn pages, because only other pages can be wider.
    const auto goSideways = [&](int direction) {
        const bool isWidthShown = layout->isFitted() && layout->fitMode() != PageFitMode::FitHeight;
        // `limit` returns 0 here if the page fits next to the menu.
        const bool isWider = !isWidthShown && std::abs(layout->limit({far, 0}).x) > 0.5;
        const Point2D offset(isWider ? direction * line : 0, 0);
        const auto mode = _viewer.docLayoutMode();
        if (!isContinuous(mode))
            return scroll(offset, direction);
        const Point2D target = layout->limit(position + offset);
        if (isWider && !target.equalTo(position, 0.5))
            return layout->goTo(target, true);
        const bool isZoomedIn = !layout->isFitted() && !layout->limit(position - offset).equalTo(position, 0.5);
        // Scrolling to the edge of an enlarged page must not turn the page.
        if (isZoomedIn || event.isAutoRepeat())
            return;
        const int next = _viewer.currentPage() + direction * (isSinglePage(mode) ? 1 : 2);
        _viewer.setCurrentPage(std::clamp(next, 1, all));
    };
    switch (event.key()) {
    case Qt::Key_PageUp:
        return scroll(layout->nextScreen(-1) - position, -1);
    case Qt::Key_PageDown:
        return scroll(layout->nextScreen(1) - position, 1);
    case Qt::Key_Up:
        return scroll({0, -line}, -1);
    case Qt::Key_Down:
        return scroll({0, line}, 1);
    case Qt::Key_Left:
        return goSideways(-1);
    case Qt::Key_Right:
        return goSideways(1);
    case Qt::Key_Home:
        return scroll({0, -far}, -all);
    case Qt::Key_End:
        return scroll({0, far}, all);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // Enter moves the focus to the first form field, unless a field already has the focus.
        return event.setAccepted(_viewer.hasActiveFocus() && _viewer.enterForm());
    default:
        event.ignore();
    }
}
