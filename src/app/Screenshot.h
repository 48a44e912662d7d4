#pragma once

#include <framework/Task.h>

#include <QQuickWindow>

// Saves a screenshot of the window when it has not changed for a second, at the latest after about ten seconds.
Task<> saveScreenshot(QQuickWindow& window, QString path);
