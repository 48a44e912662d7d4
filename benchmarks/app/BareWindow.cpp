#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickWindow>

// What any program of this toolkit needs before it shows something of its own.
int main(int argc, char** argv)
{
    const QGuiApplication application(argc, argv);
    QQmlEngine engine;
    QQmlComponent component(&engine);
    component.setData("import QtQuick\nWindow { width: 1200; height: 900; visible: true; Text { text: \"A\" } }", {});
    const std::unique_ptr<QObject> window(component.create());
    return QGuiApplication::exec();
}
