#pragma once

#include <framework/Task.h>

#include <QByteArrayList>

// Whether programs with these environments show themselves on two screens. Where that is not plain, they do not.
bool areOnTwoScreens(const QByteArrayList& environment, const QByteArrayList& otherEnvironment);

// Whoever left Quillmark open at work, and starts it over a remote connection, would not see its window. They are asked
// whether it is to go on here, and it ends there. False: it stays there.
Task<bool> mayRunHere();
