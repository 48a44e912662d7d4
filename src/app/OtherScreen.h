#pragma once

#include <framework/Task.h>

#include <QByteArrayList>

// Whether programs with these environment variables show their windows on different screens. Returns false in case of
// doubt.
bool areOnDifferentDisplays(const QByteArrayList& environment, const QByteArrayList& otherEnvironment);

// If Quillmark is already open on another screen, asks whether to continue here, and ends the other instance. Otherwise
// a user who has left it open at work, and starts it over a remote connection, would not see any window. Returns false
// if the user declines.
Task<bool> offerTakeover();
