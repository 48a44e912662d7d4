#pragma once

#include <services/IHands.h>
#include <toolkit/PointerHub.h>

#include <QGuiApplication>
#include <QInputMethod>

// Writing is what a gesture draws or drags, from its first point on. Typing is what goes into a text: by other keys, as
// by a click, one asks for something, which then comes at once.
class Hands : public QObject, public IHands {
public:
    Hands() { qGuiApp->installEventFilter(this); }

    std::chrono::milliseconds pause() const override
    {
        // Whoever has typed the name of a file, and waits for that now, has left the text.
        const bool isInText = QInputMethod::queryFocusObject(Qt::ImEnabled, {}).toBool();
        const auto last = std::max(PointerHub::workEnd(), isInText ? _lastKey : Clock::time_point());
        return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - last);
    }

private:
    using Clock = std::chrono::steady_clock;

    bool eventFilter(QObject*, QEvent* event) override
    {
        constexpr auto commands = Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;
        const auto type = event->type();
        const auto* const key = type == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        const bool isLetter = key && !key->text().isEmpty() && !(key->modifiers() & commands);
        // Chinese comes from an input method. And whoever has just gone to a text is about to type.
        if (isLetter || type == QEvent::InputMethod || type == QEvent::FocusIn)
            _lastKey = Clock::now();
        return false;
    }

    Clock::time_point _lastKey;
};
