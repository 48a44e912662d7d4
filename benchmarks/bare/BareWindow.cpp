#include <QGuiApplication>
#include <QQmlApplicationEngine>

// The least that a program with a window of Qt Quick can do.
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
