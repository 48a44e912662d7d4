#pragma once

#include <framework/Collections.h>
#include <services/IHands.h>
#include <toolkit/PointerHub.h>

#include <QGuiApplication>
#include <QInputMethod>

// Writing is what a gesture draws or drags, from its first point on. Typing is what goes into a text. Both go on in the
// pauses between the words. By other keys, as by a click, one asks for something, which then comes at once.
class Hands : public QObject, public IHands {
public:
    Hands() { qGuiApp->installEventFilter(this); }

    std::chrono::milliseconds pause() const override
    {
        constexpr std::chrono::milliseconds betweenWords(1500); // pause of a slow typist between two words
        const auto typed = _isTyping ? _lastKey + betweenWords : _lastKey;
        const auto drawn = PointerHub::workEnd();
        const auto written = drawn > _lastRequest ? drawn + betweenWords : drawn;
        // Whoever has typed the name of a file, and waits for that now, has left the text.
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
        if (event.type() != QEvent::InputMethod) // input methods send text in such events, and empty ones at its end
            return false;
        const auto& word = static_cast<const QInputMethodEvent&>(event);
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
        // A press on the page, or the hand that comes to rest there, gets no further than the window.
        if ((isAsked || event->type() == QEvent::KeyPress) && !watched->isWindowType())
            _lastRequest = Clock::now();
        return false;
    }

    Clock::time_point _lastRequest = Clock::now();
    Clock::time_point _lastKey;
    bool _isTyping = false; // text was typed after the last request
};
