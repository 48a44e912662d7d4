#pragma once

#include <QObject>
#include <QQuickWindow>

// The sidebar's switch for the whole screen.
class SidebarCode : public QObject {
    Q_OBJECT
    QML_ELEMENT

public:
    // A maximised window is maximised again afterwards.
    Q_INVOKABLE static void toggleFullscreen(QQuickWindow* window)
    {
        window->setWindowStates(window->windowStates() ^ Qt::WindowFullScreen);
    }
};
