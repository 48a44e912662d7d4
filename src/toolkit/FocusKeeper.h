#pragma once

#include <QQuickWindow>

// Keeps the keys of its window where somebody sees what they do. Qt leaves the focus in a field whose panel has been
// hidden: here it goes back to what is around the panel. And what Tab leads to is scrolled into sight.
class FocusKeeper : public QObject {
    Q_OBJECT

public:
    explicit FocusKeeper(QQuickWindow& window);

private:
    void follow();
    void showReached();
    void leaveHidden();

    QQuickWindow& _window;
    QPointer<QQuickItem> _focused;
};
