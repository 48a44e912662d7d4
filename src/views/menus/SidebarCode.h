#pragma once

#include <QObject>
#include <QQuickWindow>

// Switches the window to full screen and back, for the sidebar.
class SidebarCode : public QObject {
    Q_OBJECT
    QML_ELEMENT

public:
    // Does not change the maximized state, so that it is restored when the window leaves full screen.
    Q_INVOKABLE static void toggleFullscreen(QQuickWindow* window)
    {
        window->setWindowStates(window->windowStates() ^ Qt::WindowFullScreen);
    }
};
