#pragma once

#include <framework/Collections.h>
#include <services/IUserActivity.h>
#include <toolkit/PointerHub.h>

#include <QGuiApplication>
#include <QInputMethod>

// Detects writing and typing, so that messages can wait until the user pauses. Writing starts with the first point of a
// gesture that draws or drags, typing with a key that enters text. Both continue during the pauses between words. A
// click on a button, Enter, a shortcut or a switch to another program ends them at once, because the user waits for the
// result, which may be a message.
class UserActivity : public QObject, public IUserActivity {
public:
    UserActivity() { qGuiApp->installEventFilter(this); }

    std::chrono::milliseconds idleTime() const override
    {
        constexpr std::chrono::milliseconds betweenWords(1500); // longest pause between two words
        const auto typed = _isTyping ? _lastKey + betweenWords : _lastKey;
        const auto drawn = PointerHub::lastGestureEnd();
        const auto written = drawn > _lastRequest ? drawn + betweenWords : drawn;
        // Ignores typing if the focus has left the text, because a user who has typed a file name waits for that file.
        const auto last = std::max(written, isInText() ? typed : Clock::time_point());
        return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - last);
    }

private:
    using Clock = std::chrono::steady_clock;

    static bool isInText() { return QInputMethod::queryFocusObject(Qt::ImEnabled, {}).toBool(); }

    static bool isTyped(const QEvent& event)
    {
        constexpr auto commands = Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;
        if (event.type() == QEvent::KeyPress) {
            const auto& key = static_cast<const QKeyEvent&>(event);
            return !key.text().isEmpty() && !(key.modifiers() & commands);
        }
        if (event.type() != QEvent::InputMethod)
            return false;
        const auto& word = static_cast<const QInputMethodEvent&>(event); // may contain no text
        return !word.preeditString().isEmpty() || !word.commitString().isEmpty();
    }

    // Whether the user expects a result now, possibly in another program. Enter does not count in a multi-line text,
    // where it begins a new line.
    static bool isRequest(const QEvent& event)
    {
        if (event.type() == QEvent::KeyPress
            && isAny(static_cast<const QKeyEvent&>(event).key(), {int(Qt::Key_Return), int(Qt::Key_Enter)}))
            return !(QInputMethod::queryFocusObject(Qt::ImHints, {}).toInt() & Qt::ImhMultiLine);
        return isAny(event.type(),
            {QEvent::Shortcut, QEvent::MouseButtonPress, QEvent::TouchBegin, QEvent::ApplicationDeactivate});
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        const bool isLetter = isTyped(*event);
        if (isLetter || event->type() == QEvent::FocusIn) // a user who has just focused a text is about to type
            _lastKey = Clock::now();
        const bool isAsked = isRequest(*event);
        if (isAsked)
            _isTyping = false;
        else if (isLetter)
            _isTyping = isInText();
        // Counts only events that reach an item. Presses on a page, also by the palm, are no requests, and the
        // PointerHub consumes them before they reach one.
        if ((isAsked || event->type() == QEvent::KeyPress) && !watched->isWindowType())
            _lastRequest = Clock::now();
        return false;
    }

    Clock::time_point _lastRequest = Clock::now();
    Clock::time_point _lastKey;
    bool _isTyping = false; // text was typed after the last request
};
