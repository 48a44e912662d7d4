#pragma once

#include <framework/Task.h>

#include <QQuickWindow>

// Saves a screenshot of the window as soon as it stops changing, at the latest after some seconds.
Task<> saveScreenshot(QQuickWindow& window, QString path);
