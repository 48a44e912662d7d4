#pragma once

#include <QQuickWindow>

// Keeps the keys of its window where somebody sees what they do. Qt leaves the focus in a field whose panel has been
// hidden: here it goes back to what is around the panel. And what the keys lead to shows that, and is scrolled into
// sight.
class FocusKeeper : public QObject {
    Q_OBJECT

public:
    explicit FocusKeeper(QQuickWindow& window);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void finishWord();
    bool isRepeated(const QInputMethodEvent& event);
    void follow();
    void showReached();
    void showTyping();
    void scrollIntoSight();
    void leaveHidden();

    QQuickWindow& _window;
    QPointer<QQuickItem> _focused;
    bool _isOnKeys = false; // the user, and not on the pointer
    QString _finished; // the word that was composed until a moment ago
    bool _isWritten = false; // that word, once
};
