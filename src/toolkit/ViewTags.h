#pragma once

#include <functional>
#include <QQuickItem>

// Names by which anybody reaches an element, also before its view has come. The last one that came has the name.
//
//     TextBox { ViewTag { tag: "search" } }
//     Shortcut { sequence: "Ctrl+F"; onActivated: ViewTags.focus("search") }
class ViewTags : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Now, or as soon as the element is there.
    static void execute(const QString& tag, std::function<void(QQuickItem&)> action);
    Q_INVOKABLE static void focus(const QString& tag);
};

// Gives the element that it stands in a name, as long as that one is in a window.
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
    void follow();
    void forget();

    QString _tag;
    QPointer<QQuickItem> _element;
};
