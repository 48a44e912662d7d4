#pragma once

#include <framework/Task.h>

#include <QQuickWindow>

// Writes a picture of the window once it has stopped changing, at the latest after some seconds.
Task<> takePicture(QQuickWindow& window, QString path);
