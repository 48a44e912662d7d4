#include <QGuiApplication>
#include <QQmlApplicationEngine>

// Minimal program with a Qt Quick window, as a reference.
int main(int argc, char** argv)
{
    QGuiApplication application(argc, argv);
    QQmlApplicationEngine engine;
    engine.loadData(R"(
        import QtQuick
        Window { width: 1200; height: 900; visible: true; Text { anchors.centerIn: parent; text: "A page"; font.pixelSize: 300 } }
    )");
    return QGuiApplication::exec();
}
