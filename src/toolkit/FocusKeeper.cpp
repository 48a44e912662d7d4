#include <toolkit/FocusKeeper.h>
#include <toolkit/ViewHelpers.h>

#include <QGuiApplication>
#include <QInputMethod>
#include <qpa/qwindowsysteminterface.h>
#include <QQuickItem>
#include <QTimer>

using namespace std::chrono_literals;

namespace {

constexpr auto seesMessage = 1s;

// Whether the focused control is pressed and acts only when the key is released, such as a combo box, or a button in
// one of Qt's own dialogs.
bool isAwaitingRelease()
{
    const auto* const target = QGuiApplication::focusObject();
    return target && target->property(target->isWidgetType() ? "down" : "pressed").toBool();
}

// Whether an item needs the repetitions of a held key. That is true for text, and for pages, which the space bar turns.
bool takesManyKeys(const QObject* target)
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

// Whether Qt may take a shortcut with Shift for the same one without it. A Hebrew keyboard has Latin letters only with
// Shift. So Qt takes Ctrl+Shift+S for Ctrl+S there, or for both at once.
bool isUnclear(const QKeyEvent& press)
{
    return press.nativeScanCode() != 0 && press.modifiers() == (Qt::ControlModifier | Qt::ShiftModifier)
        && press.key() >= Qt::Key_A && press.key() <= Qt::Key_Z;
}

} // namespace

FocusKeeper::FocusKeeper(QQuickWindow& window) : _window(window)
{
    connect(&window, &QQuickWindow::activeFocusItemChanged, this, &FocusKeeper::follow);
    qGuiApp->installEventFilter(this);
    connect(window.contentItem(), &QQuickItem::heightChanged, this, &FocusKeeper::showTyping, Qt::QueuedConnection);
    follow();
}

bool FocusKeeper::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::ShortcutOverride: // sent before each key press
        noticeKey(static_cast<const QKeyEvent&>(*event));
        if (!isUnclear(static_cast<const QKeyEvent&>(*event)))
            return false;
        event->accept(); // Qt then sends a key press instead, which `pressEnglishKey` replaces
        return true;
    case QEvent::Shortcut: {
        // While a native dialog is open, Qt blocks the keys of the window, but not its shortcuts.
        const bool isBehind = QGuiApplication::modalWindow() && watched->inherits("QQuickShortcut");
        const bool isSpent = _heldKey && (_heldKey == _spentKey || !watched->property("autoRepeat").toBool());
        if (!isBehind && !isSpent)
            finishWord();
        return isBehind || isSpent;
    }
    case QEvent::InputMethod:
        _isTyping = _isTyping || !static_cast<const QInputMethodEvent&>(*event).preeditString().isEmpty();
        return isRepeated(static_cast<const QInputMethodEvent&>(*event));
    case QEvent::KeyRelease:
        _releasedKey = static_cast<const QKeyEvent&>(*event).nativeScanCode();
        _releaseTime = static_cast<const QKeyEvent&>(*event).timestamp();
        [[fallthrough]];
    case QEvent::KeyPress:
        // Physical keys are sent to a window first. Input methods send keys directly to a text, and these are not
        // repetitions.
        if (_spentKey && watched->isWindowType() && static_cast<const QKeyEvent&>(*event).nativeScanCode() == _spentKey)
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
        finishWord();
        return false;
    case QEvent::FocusOut: // a user who returns to the window sees where the focus is
        _isTyping = _isTyping && watched != &_window;
        return false;
    case QEvent::KeyPress:
        _isOnKeys = true;
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::TabletPress:
    case QEvent::TouchBegin:
        _isOnKeys = false;
        _isTyping = false;
        _surprise = {};
        finishWord(); // now, because the pressed button may need the text, or may not take the focus
        return false;
    default:
        return false;
    }
}

// Detects repetitions of a held key. On X11, most of them arrive as a release and a press with the same timestamp.
// Repetitions type text, but do not press a button again, and do not act on a dialog or field that the first press has
// opened.
void FocusKeeper::noticeKey(const QKeyEvent& press)
{
    constexpr std::array decisive{Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space, Qt::Key_Escape, Qt::Key_Delete};
    const quint32 key = press.nativeScanCode(); // 0 for an on-screen keyboard
    const bool isBack = key == _releasedKey && press.timestamp() == _releaseTime && _releaseTime != 0;
    _heldKey = press.isAutoRepeat() || isBack ? key : 0;
    if (!_heldKey && key == _spentKey)
        _spentKey = 0; // otherwise the keypad's Delete key, once held, could not type a decimal point later
    auto* const target = QGuiApplication::focusObject();
    noticeTyping(press, target);
    if (std::ranges::find(decisive, press.key()) == decisive.end()) {
        if (!_isTyping)
            _surprise = {}; // other keys, such as Tab, show that the user has noticed the new focus
        return;
    }
    if (!_surprise.hasExpired()) {
        _spentKey = key;
        return;
    }
    if (!_heldKey)
        _keyTarget = target;
    const bool goesOn = target == _keyTarget && takesManyKeys(target);
    _spentKey = goesOn ? 0 : _heldKey;
}

// Maps shortcuts on layouts without Latin letters, such as Russian or Greek, to the keys of an English keyboard. Qt
// only does so if the user also has a layout with these letters. It never finds Ctrl+W on a Hebrew keyboard, where that
// key has an apostrophe, nor Ctrl+0 on a French or Czech one, where the zero needs Shift. Returns whether the key was
// replaced.
bool FocusKeeper::pressEnglishKey(QWindow& window, const QKeyEvent& press) const
{
    const int english = englishKey(press.nativeScanCode());
    const bool isForeign = QChar::script(static_cast<char32_t>(press.key())) > QChar::Script_Latin
        || (press.key() == Qt::Key_Apostrophe && english == Qt::Key_W)
        || ((press.key() == Qt::Key_Agrave || press.key() == Qt::Key_Eacute) && english == Qt::Key_0);
    int key = isForeign && press.modifiers() & Qt::ControlModifier ? english : 0;
    if (isUnclear(press))
        key = press.key();
    if (key != 0) // synchronously, otherwise keys that are typed next would overtake it
        QWindowSystemInterface::handleKeyEvent<QWindowSystemInterface::SynchronousDelivery>(
            &window, QEvent::KeyPress, key, press.modifiers(), {}, _heldKey != 0);
    return key != 0;
}

// Detects whether the user is typing text. A message may take the focus at any time, and the user notices that only
// some characters later: characters that reach a button are a sign of this. Qt's own dialogs do not count, because the
// user waits for their result.
void FocusKeeper::noticeTyping(const QKeyEvent& press, const QObject* target)
{
    constexpr auto commands = Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;
    const bool isLetter = !press.text().isEmpty() && press.text().front().isPrint() && !(press.modifiers() & commands);
    const bool isOnButton = target && target->inherits("QQuickAbstractButton");
    const bool isOnText = takesManyKeys(target) && !target->isWidgetType();
    _isTyping = isLetter && (isOnButton ? press.key() != Qt::Key_Space : isOnText);
    if (_isTyping && isOnButton)
        _surprise.setRemainingTime(seesMessage);
}

// Commits the preedit text of an input method or on-screen keyboard, so that saving or closing includes an unfinished
// word.
void FocusKeeper::finishWord()
{
    const auto* const field = QGuiApplication::focusObject();
    const QString word = field ? field->property("preeditText").toString() : QString();
    if (word.isEmpty())
        return;
    auto* const method = QGuiApplication::inputMethod();
    _finished = word;
    _isWritten = false;
    method->commit();
    method->reset(); // Fcitx commits the text only on reset
    QTimer::singleShot(1000, this, [this] { _finished.clear(); });
}

// Whether an event repeats the text that `finishWord` has committed. IBus sends the last Korean syllable again after Qt
// has inserted it, to the item that has the focus by then.
bool FocusKeeper::isRepeated(const QInputMethodEvent& event)
{
    if (event.commitString().isEmpty() && event.preeditString().isEmpty())
        return false;
    const bool isFinished = event.preeditString().isEmpty() && event.commitString() == _finished;
    if (isFinished && !std::exchange(_isWritten, true))
        return false;
    _finished.clear();
    return isFinished;
}

void FocusKeeper::follow()
{
    if (_focused)
        _focused->disconnect(this);
    _focused = _window.activeFocusItem();
    if (!_focused)
        return;
    const bool isLedAstray = _isTyping && !_focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod);
    _surprise.setRemainingTime(isLedAstray ? seesMessage : 0s);
    connect(_focused, &QQuickItem::visibleChanged, this, &FocusKeeper::leaveHidden);
    leaveHidden();
    showReached();
}

// Shows the focus ring of the focused item and scrolls to it if the user works with the keyboard, even if the focus was
// not moved by Tab, but by a list, a dialog or the program.
void FocusKeeper::showReached()
{
    const int reason = _focused ? _focused->property("focusReason").toInt() : Qt::MouseFocusReason;
    const bool isBack = reason == Qt::ActiveWindowFocusReason; // the window was activated again
    const bool isGiven = _isOnKeys && (isBack || reason == Qt::OtherFocusReason);
    if (!isGiven && reason != Qt::TabFocusReason && reason != Qt::BacktabFocusReason)
        return;
    if (isGiven && _focused->property("visualFocus").isValid()) // text fields have a caret, and would select all text
        _focused->setProperty("focusReason", Qt::TabFocusReason);
    scrollIntoSight();
}

// Scrolls to the focused text field, because an on-screen keyboard may have made the window smaller.
void FocusKeeper::showTyping()
{
    if (_focused && _focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod))
        scrollIntoSight();
}

void FocusKeeper::scrollIntoSight()
{
    constexpr QMarginsF room(0, 16, 0, 16); // the border of a field lies outside of its text
    for (auto* around = _focused->parentItem(); around; around = around->parentItem())
        if (around->inherits("QQuickFlickable") && !around->property("highlightFollowsCurrentItem").toBool())
            scrollIntoView(around, _focused, room);
}

void FocusKeeper::leaveHidden()
{
    QList<QQuickItem*> hidden; // outermost first, so that the field remains the focus item of its panel
    for (auto* item = _focused.get(); item && !item->isVisible(); item = item->parentItem())
        hidden.prepend(item);
    for (auto* item : hidden)
        if (item->hasActiveFocus())
            item->setFocus(false);
}
