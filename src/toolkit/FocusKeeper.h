#pragma once

#include <QDeadlineTimer>
#include <QQuickWindow>

// Keeps the keys of its window where somebody sees what they do. Qt leaves the focus in a field whose panel has been
// hidden: here it goes back to what is around the panel. What the keys lead to shows that, and is scrolled into sight.
// A key that is held means one press, unless it writes, and one that is meant for a text answers no message.
class FocusKeeper : public QObject {
    Q_OBJECT

public:
    explicit FocusKeeper(QQuickWindow& window);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void noticeKey(const QKeyEvent& press);
    bool pressEnglishKey(QWindow& window, const QKeyEvent& press) const;
    void noticeTyping(const QKeyEvent& press, const QObject* target);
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
    bool _isTyping = false; // the user, who has not asked for anything since
    QDeadlineTimer _surprise{0}; // until it ends, nobody has seen yet what has the keys now
    quint32 _heldKey = 0; // when the last press only repeats one
    quint32 _spentKey = 0; // is held, and has done what it was pressed for
    QPointer<QObject> _keyTarget; // of the press that Enter and the like began with
    quint32 _releasedKey = 0;
    quint64 _releaseTime = 0;
    QString _finished; // the word that was composed until a moment ago
    bool _isWritten = false; // that word, once
};
