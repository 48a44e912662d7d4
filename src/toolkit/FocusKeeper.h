#pragma once

#include <QQmlParserStatus>
#include <QQuickWindow>

// Keeps the keys of its window where somebody sees what they do. Qt leaves the focus in a field whose panel has been
// hidden: here it goes back to what is around the panel.
class FocusKeeper : public QObject, public QQmlParserStatus {
    Q_OBJECT
    QML_ELEMENT
    Q_INTERFACES(QQmlParserStatus)

public:
    explicit FocusKeeper(QObject* window = nullptr) : QObject(window) { }

    void classBegin() override { }
    void componentComplete() override;

private:
    void follow();
    void leaveHidden();

    QPointer<QQuickItem> _focused;
};
