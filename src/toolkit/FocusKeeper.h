#pragma once

#include <QQuickWindow>

// Keeps the keys of its window where somebody sees what they do. Qt leaves the focus in a field whose panel has been
// hidden: here it goes back to what is around the panel.
class FocusKeeper : public QObject {
    Q_OBJECT

public:
    explicit FocusKeeper(QQuickWindow& window);

private:
    void follow();
    void leaveHidden();

    QQuickWindow& _window;
    QPointer<QQuickItem> _focused;
};
