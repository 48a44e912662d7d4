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

// A list of choices, or a button in a dialog of Qt's own, acts only when the key is let go at last.
bool isAwaitingRelease()
{
    const auto* const target = QGuiApplication::focusObject();
    return target && target->property(target->isWidgetType() ? "down" : "pressed").toBool();
}

// A text does, and so do pages, which the space bar turns.
bool takesManyKeys(const QObject* target)
{
    return target
        && (QInputMethod::queryFocusObject(Qt::ImEnabled, {}).toBool() || target->property("autoRepeat").toBool());
}

// What stands on a key of an English keyboard; 0 on all others.
int englishKey(quint32 scanCode)
{
    constexpr std::string_view keys = "1234567890-=  QWERTYUIOP[]  ASDFGHJKL;'` \\ZXCVBNM,./";
    constexpr quint32 first = 10;
    const char key = scanCode >= first && scanCode < first + keys.size() ? keys[scanCode - first] : ' ';
    return key == ' ' ? 0 : key;
}

// With Shift, a Hebrew keyboard has Latin letters: Qt takes Ctrl+Shift+S there for Ctrl+S, or for both at once.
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
    case QEvent::ShortcutOverride: // comes before each press
        noticeKey(static_cast<const QKeyEvent&>(*event));
        if (!isUnclear(static_cast<const QKeyEvent&>(*event)))
            return false;
        event->accept(); // it comes again as a press, which then says what it means
        return true;
    case QEvent::Shortcut: {
        // Behind a dialog of the desktop, Qt withholds the keys from the window, but not from its shortcuts.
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
        // Each key comes to a window first. What an input method hands on to a text by itself is no key that is held.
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
    case QEvent::FocusOut: // whoever comes back to the window sees what has the keys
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
        finishWord(); // first: a button may wait for it, or leave the keys where they are
        return false;
    default:
        return false;
    }
}

// A key that is held comes again and again, on X11 often as a release and a new press in the same millisecond. It goes
// on writing, but neither presses a button twice, nor answers the question or fills the field that it has led to.
void FocusKeeper::noticeKey(const QKeyEvent& press)
{
    constexpr std::array decisive{Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space, Qt::Key_Escape, Qt::Key_Delete};
    const quint32 key = press.nativeScanCode(); // a keyboard on the screen has none
    const bool isBack = key == _releasedKey && press.timestamp() == _releaseTime && _releaseTime != 0;
    _heldKey = press.isAutoRepeat() || isBack ? key : 0;
    if (!_heldKey && key == _spentKey)
        _spentKey = 0; // it may write now: on the number pad, Delete is also the decimal point
    auto* const target = QGuiApplication::focusObject();
    noticeTyping(press, target);
    if (std::ranges::find(decisive, press.key()) == decisive.end()) {
        if (!_isTyping)
            _surprise = {}; // whoever presses Tab there has seen it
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

// With a Russian or Greek layout alone, Ctrl+S lies on the same key as elsewhere. Qt finds it only if the user has
// another layout, with that letter, and never finds Ctrl+W on a Hebrew keyboard, where that key has an apostrophe, nor
// Ctrl+0 on a French or Czech one, where the zero needs Shift.
bool FocusKeeper::pressEnglishKey(QWindow& window, const QKeyEvent& press) const
{
    const int english = englishKey(press.nativeScanCode());
    const bool isForeign = QChar::script(static_cast<char32_t>(press.key())) > QChar::Script_Latin
        || (press.key() == Qt::Key_Apostrophe && english == Qt::Key_W)
        || ((press.key() == Qt::Key_Agrave || press.key() == Qt::Key_Eacute) && english == Qt::Key_0);
    int key = isForeign && press.modifiers() & Qt::ControlModifier ? english : 0;
    if (isUnclear(press))
        key = press.key();
    if (key != 0) // now, not behind what is typed next
        QWindowSystemInterface::handleKeyEvent<QWindowSystemInterface::SynchronousDelivery>(
            &window, QEvent::KeyPress, key, press.modifiers(), {}, _heldKey != 0);
    return key != 0;
}

// A message may come at any time, and whoever types sees it only some letters later. Buttons take none, and who types
// into a dialog of Qt's own waits for what comes of it.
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

// A keyboard on the screen, or an input method, keeps a word to itself until it is finished. Whoever saves or closes
// means it as well.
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
    method->reset(); // Fcitx finishes the word only here
    QTimer::singleShot(1000, this, [this] { _finished.clear(); });
}

// IBus writes the last Korean syllable a moment after Qt has done so, wherever the keys are by then.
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

// Whoever uses the keys sees where they are, also when a list, a dialog or the program has led them there, and not Tab.
void FocusKeeper::showReached()
{
    const int reason = _focused ? _focused->property("focusReason").toInt() : Qt::MouseFocusReason;
    const bool isBack = reason == Qt::ActiveWindowFocusReason; // from another window
    const bool isGiven = _isOnKeys && (isBack || reason == Qt::OtherFocusReason);
    if (!isGiven && reason != Qt::TabFocusReason && reason != Qt::BacktabFocusReason)
        return;
    if (isGiven
        && _focused->property("visualFocus").isValid()) // a text has its caret, and by Tab all of it is selected
        _focused->setProperty("focusReason", Qt::TabFocusReason);
    scrollIntoSight();
}

// A keyboard on the screen takes room from the window.
void FocusKeeper::showTyping()
{
    if (_focused && _focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod))
        scrollIntoSight();
}

void FocusKeeper::scrollIntoSight()
{
    constexpr QMarginsF room(0, 16, 0, 16); // the edge of a field lies outside of its text
    for (auto* around = _focused->parentItem(); around; around = around->parentItem())
        if (around->inherits("QQuickFlickable") && !around->property("highlightFollowsCurrentItem").toBool())
            scrollIntoView(around, _focused, room);
}

void FocusKeeper::leaveHidden()
{
    QList<QQuickItem*> hidden; // the panel first: in it, the field stays the chosen one
    for (auto* item = _focused.get(); item && !item->isVisible(); item = item->parentItem())
        hidden.prepend(item);
    for (auto* item : hidden)
        if (item->hasActiveFocus())
            item->setFocus(false);
}
