#pragma once

#include <QQuickWindow>

// Keeps the keys of its window where somebody sees what they do. Qt leaves the focus in a field whose panel has been
// hidden: here it goes back to what is around the panel. What the keys lead to shows that, and is scrolled into sight.
// And a key that is held means one press, unless it writes.
class FocusKeeper : public QObject {
    Q_OBJECT

public:
    explicit FocusKeeper(QQuickWindow& window);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void noticeKey(const QKeyEvent& press);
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
    quint32 _heldKey = 0; // when the last press only repeats one
    quint32 _spentKey = 0; // is held, and has done what it was pressed for
    QPointer<QObject> _keyTarget; // of the press that Enter and the like began with
    quint32 _releasedKey = 0;
    quint64 _releaseTime = 0;
    QString _finished; // the word that was composed until a moment ago
    bool _isWritten = false; // that word, once
};
