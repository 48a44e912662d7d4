#pragma once

#include <QDeadlineTimer>
#include <QQuickWindow>

// Corrects how Qt handles keys and the focus in a window. Removes the focus from fields that were hidden. Shows the
// focus ring of an item that was reached with the keyboard, and scrolls the item into view. Makes a held key act only
// once, unless it types text. If a message appears while the user is typing, ignores keys such as Enter for a second.
class FocusKeeper : public QObject {
    Q_OBJECT

public:
    explicit FocusKeeper(QQuickWindow& window);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void detectRepetition(const QKeyEvent& press);
    bool pressEnglishKey(QWindow& window, const QKeyEvent& press) const;
    void detectTyping(const QKeyEvent& press, const QObject* target);
    void commitPreedit();
    bool isRepeated(const QInputMethodEvent& event);
    void onFocusChanged();
    void showKeyboardFocus();
    void scrollToTextField();
    void scrollToFocus();
    void clearHiddenFocus();

    QQuickWindow& _window;
    QPointer<QQuickItem> _focused;
    bool _isKeyboardInput = false; // the last input came from the keyboard, not from a pointer
    bool _isTyping = false; // the last input was text
    QDeadlineTimer _unnoticedFocus{0}; // until it expires, the user may not have noticed yet that the focus has moved
    quint32 _heldKey = 0; // scan code of the last press if that was a repetition, otherwise 0
    // Scan code of a key that is ignored until it is pressed again: it is held and has already acted, or was pressed
    // before the user could notice that the focus has moved.
    quint32 _suppressedKey = 0;
    QPointer<QObject> _keyTarget; // focus object when a key such as Enter was first pressed
    quint32 _releasedKey = 0;
    quint64 _releaseTime = 0;
    QString _committedText; // preedit text that was committed within the last second
    bool _isCommitInserted = false; // `_committedText` has already been inserted
};
