#include <toolkit/FocusKeeper.h>
#include <toolkit/ViewHelpers.h>

#include <QGuiApplication>
#include <QInputMethod>
#include <qpa/qwindowsysteminterface.h>
#include <QQuickItem>
#include <QTimer>

using namespace std::chrono_literals;

namespace {

constexpr auto noticeDelay = 1s;

// Whether the held key has pressed a control that acts only on the release, such as a combo box, or a button in one of
// Qt's own dialogs.
bool isAwaitingRelease()
{
    const auto* const target = QGuiApplication::focusObject();
    return target && target->property(target->isWidgetType() ? "down" : "pressed").toBool();
}

// Whether an item uses the repetitions of a held key. Text does, and so does a document, where holding the space bar
// turns several pages.
bool needsAutoRepeat(const QObject* target)
{
    return target
        && (QInputMethod::queryFocusObject(Qt::ImEnabled, {}).toBool() || target->property("autoRepeat").toBool());
}

// Returns the character of the key on an English keyboard, or 0 for other keys.
int englishKey(quint32 scanCode)
{
    constexpr std::string_view keys = "1234567890-=  QWERTYUIOP[]  ASDFGHJKL;'` \\ZXCVBNM,./";
    constexpr quint32 first = 10;
    const char key = scanCode >= first && scanCode < first + keys.size() ? keys[scanCode - first] : ' ';
    return key == ' ' ? 0 : key;
}

// Whether Qt may confuse this shortcut with the one without Shift. On a Hebrew keyboard, where Latin letters need
// Shift, Ctrl+Shift+S triggers Ctrl+S, or is ambiguous.
bool isAmbiguousShortcut(const QKeyEvent& press)
{
    return press.nativeScanCode() != 0 && press.modifiers() == (Qt::ControlModifier | Qt::ShiftModifier)
        && press.key() >= Qt::Key_A && press.key() <= Qt::Key_Z;
}

} // namespace

FocusKeeper::FocusKeeper(QQuickWindow& window) : _window(window)
{
    connect(&window, &QQuickWindow::activeFocusItemChanged, this, &FocusKeeper::onFocusChanged);
    qGuiApp->installEventFilter(this);
    connect(
        window.contentItem(), &QQuickItem::heightChanged, this, &FocusKeeper::scrollToTextField, Qt::QueuedConnection);
    onFocusChanged();
}

bool FocusKeeper::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::ShortcutOverride: // sent before each key press
        detectRepetition(static_cast<const QKeyEvent&>(*event));
        if (!isAmbiguousShortcut(static_cast<const QKeyEvent&>(*event)))
            return false;
        event->accept(); // Qt then sends a key press and no shortcut, and `pressEnglishKey` replaces that key press
        return true;
    case QEvent::Shortcut: {
        // While a native dialog is open, Qt blocks the keys of the window, but not its shortcuts.
        const bool isBlockedByDialog = QGuiApplication::modalWindow() && watched->inherits("QQuickShortcut");
        const bool isSuppressed = _heldKey && (_heldKey == _suppressedKey || !watched->property("autoRepeat").toBool());
        if (!isBlockedByDialog && !isSuppressed)
            commitPreedit();
        return isBlockedByDialog || isSuppressed;
    }
    case QEvent::InputMethod:
        _isTyping = _isTyping || !static_cast<const QInputMethodEvent&>(*event).preeditString().isEmpty();
        return isRepeated(static_cast<const QInputMethodEvent&>(*event));
    case QEvent::KeyRelease:
        _releasedKey = static_cast<const QKeyEvent&>(*event).nativeScanCode();
        _releaseTime = static_cast<const QKeyEvent&>(*event).timestamp();
        [[fallthrough]];
    case QEvent::KeyPress:
        // The events of physical keys arrive at a window first. Input methods send key events directly to a text field,
        // and these are never repetitions.
        if (_suppressedKey && watched->isWindowType()
            && static_cast<const QKeyEvent&>(*event).nativeScanCode() == _suppressedKey)
            return event->type() == QEvent::KeyPress || !isAwaitingRelease();
        if (event->type() == QEvent::KeyPress && watched->isWindowType()
            && pressEnglishKey(static_cast<QWindow&>(*watched), static_cast<const QKeyEvent&>(*event)))
            return true;
        break;
    default:
        break;
    }
    if (watched != &_window)
        return false;
    switch (event->type()) {
    case QEvent::Close:
        commitPreedit();
        return false;
    case QEvent::FocusOut:
        _isTyping = false; // users who return to the window look where the focus is before they continue typing
        return false;
    case QEvent::KeyPress:
        _isKeyboardInput = true;
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::TabletPress:
    case QEvent::TouchBegin:
        _isKeyboardInput = false;
        _isTyping = false;
        _unnoticedFocus = {};
        commitPreedit(); // now, because the pressed button may need the text, or may not take the focus
        return false;
    default:
        return false;
    }
}

// Detects repetitions of a held key. On X11, most of them arrive as a release and a press with the same timestamp.
// Repetitions type text, but do not press a button again, and do not act on a dialog or field that the first press has
// opened.
void FocusKeeper::detectRepetition(const QKeyEvent& press)
{
    constexpr std::array actionKeys{Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space, Qt::Key_Escape, Qt::Key_Delete};
    const quint32 key = press.nativeScanCode(); // 0 for an on-screen keyboard
    const bool isRepetition = key == _releasedKey && press.timestamp() == _releaseTime && _releaseTime != 0;
    _heldKey = press.isAutoRepeat() || isRepetition ? key : 0;
    // A new press ends the suppression, also if the key is no longer an action key: with Num Lock, the keypad's Delete
    // key types a decimal point.
    if (!_heldKey && key == _suppressedKey)
        _suppressedKey = 0;
    auto* const target = QGuiApplication::focusObject();
    detectTyping(press, target);
    if (std::ranges::find(actionKeys, press.key()) == actionKeys.end()) {
        if (!_isTyping)
            _unnoticedFocus = {}; // other keys, such as Tab, show that the user has noticed the new focus
        return;
    }
    if (!_unnoticedFocus.hasExpired()) {
        _suppressedKey = key;
        return;
    }
    if (!_heldKey)
        _keyTarget = target;
    const bool repeats = target == _keyTarget && needsAutoRepeat(target);
    _suppressedKey = repeats ? 0 : _heldKey;
}

// Maps shortcuts on keyboard layouts without Latin letters, such as Russian or Greek, to the keys of an English
// keyboard. Qt only does so if the user also has a Latin layout. Qt never finds Ctrl+W on a Hebrew keyboard, where that
// key has an apostrophe, nor Ctrl+0 on a French or Czech one, where the zero needs Shift. Returns whether the key was
// replaced.
bool FocusKeeper::pressEnglishKey(QWindow& window, const QKeyEvent& press) const
{
    const int english = englishKey(press.nativeScanCode());
    const bool isNonLatin = QChar::script(static_cast<char32_t>(press.key())) > QChar::Script_Latin
        || (press.key() == Qt::Key_Apostrophe && english == Qt::Key_W)
        || ((press.key() == Qt::Key_Agrave || press.key() == Qt::Key_Eacute) && english == Qt::Key_0);
    int key = isNonLatin && press.modifiers() & Qt::ControlModifier ? english : 0;
    if (isAmbiguousShortcut(press))
        key = press.key();
    if (key != 0) // synchronously, otherwise keys that are typed next would overtake it
        QWindowSystemInterface::handleKeyEvent<QWindowSystemInterface::SynchronousDelivery>(
            &window, QEvent::KeyPress, key, press.modifiers(), {}, _heldKey != 0);
    return key != 0;
}

// Detects whether the user is typing text. Characters that reach a button count as well, because a message box may take
// the focus from a text field, and the user notices that only some characters later. Text fields in Qt's own dialogs do
// not count, because the user expects the focus to move when such a dialog closes.
void FocusKeeper::detectTyping(const QKeyEvent& press, const QObject* target)
{
    constexpr auto commands = Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;
    const bool isLetter = !press.text().isEmpty() && press.text().front().isPrint() && !(press.modifiers() & commands);
    const bool isOnButton = target && target->inherits("QQuickAbstractButton");
    const bool isOnText = needsAutoRepeat(target) && !target->isWidgetType();
    _isTyping = isLetter && (isOnButton ? press.key() != Qt::Key_Space : isOnText);
    if (_isTyping && isOnButton)
        _unnoticedFocus.setRemainingTime(noticeDelay);
}

// Commits the preedit text of an input method or on-screen keyboard, so that saving or closing includes an unfinished
// word.
void FocusKeeper::commitPreedit()
{
    const auto* const field = QGuiApplication::focusObject();
    const QString word = field ? field->property("preeditText").toString() : QString();
    if (word.isEmpty())
        return;
    auto* const method = QGuiApplication::inputMethod();
    _committedText = word;
    _isCommitInserted = false;
    method->commit();
    method->reset(); // Fcitx commits the text only on reset
    QTimer::singleShot(1000, this, [this] { _committedText.clear(); });
}

// Whether an event repeats the text that `commitPreedit` has committed. IBus sends the last Korean syllable again after
// Qt has inserted it, to the item that has the focus by then.
bool FocusKeeper::isRepeated(const QInputMethodEvent& event)
{
    if (event.commitString().isEmpty() && event.preeditString().isEmpty())
        return false;
    const bool isFinished = event.preeditString().isEmpty() && event.commitString() == _committedText;
    if (isFinished && !std::exchange(_isCommitInserted, true))
        return false;
    _committedText.clear();
    return isFinished;
}

void FocusKeeper::onFocusChanged()
{
    if (_focused)
        _focused->disconnect(this);
    _focused = _window.activeFocusItem();
    if (!_focused)
        return;
    const bool isAccidental = _isTyping && !_focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod);
    _unnoticedFocus.setRemainingTime(isAccidental ? noticeDelay : 0s);
    connect(_focused, &QQuickItem::visibleChanged, this, &FocusKeeper::clearHiddenFocus);
    clearHiddenFocus();
    showKeyboardFocus();
}

// Shows the focus ring of the focused item, and scrolls to it, if the user works with the keyboard. Qt itself shows the
// ring only if Tab has moved the focus, but not if a list, a dialog or the program has.
void FocusKeeper::showKeyboardFocus()
{
    const int reason = _focused ? _focused->property("focusReason").toInt() : Qt::MouseFocusReason;
    const bool isWindowActivated = reason == Qt::ActiveWindowFocusReason;
    const bool isMovedByProgram = _isKeyboardInput && (isWindowActivated || reason == Qt::OtherFocusReason);
    if (!isMovedByProgram && reason != Qt::TabFocusReason && reason != Qt::BacktabFocusReason)
        return;
    // Makes a control show its focus ring. Text fields have no `visualFocus`, and would select all of their text
    // instead.
    if (isMovedByProgram && _focused->property("visualFocus").isValid())
        _focused->setProperty("focusReason", Qt::TabFocusReason);
    scrollToFocus();
}

// Scrolls to the focused text field, because an on-screen keyboard may have made the window smaller.
void FocusKeeper::scrollToTextField()
{
    if (_focused && _focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod))
        scrollToFocus();
}

void FocusKeeper::scrollToFocus()
{
    // The focused item of a text field does not include the border. The margin makes that visible as well.
    constexpr QMarginsF room(0, 16, 0, 16);
    for (auto* ancestor = _focused->parentItem(); ancestor; ancestor = ancestor->parentItem())
        if (ancestor->inherits("QQuickFlickable") && !ancestor->property("highlightFollowsCurrentItem").toBool())
            scrollIntoView(ancestor, _focused, room);
}

void FocusKeeper::clearHiddenFocus()
{
    // The outermost item loses the focus first, so that the field remains the focus item of its hidden panel, and gets
    // the focus back together with the panel.
    QList<QQuickItem*> hidden;
    for (auto* item = _focused.get(); item && !item->isVisible(); item = item->parentItem())
        hidden.prepend(item);
    for (auto* item : hidden)
        if (item->hasActiveFocus())
            item->setFocus(false);
}
