#pragma once

#include <functional>
#include <QQuickItem>

// Global names of elements, which can be used before the element exists. If several elements have the same name, the
// latest one counts.
//
//     TextBox { ViewTag { tag: "search" } }
//     Shortcut { sequence: "Ctrl+F"; onActivated: ViewTags.focus("search") }
class ViewTags : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Calls `action` now, or as soon as the element exists.
    static void execute(const QString& tag, std::function<void(QQuickItem&)> action);
    Q_INVOKABLE static void focus(const QString& tag);
};

// Registers its parent element under a name while the element is in a window.
class ViewTag : public QObject, public QQmlParserStatus {
    Q_OBJECT
    QML_ELEMENT
    Q_INTERFACES(QQmlParserStatus)
    Q_PROPERTY(QString tag MEMBER _tag REQUIRED)

public:
    ~ViewTag() override;

protected:
    void classBegin() override { }
    void componentComplete() override;

private:
    void onWindowChanged();
    void unregister();

    QString _tag;
    QPointer<QQuickItem> _element;
};
