#pragma once

#include <QUrl>

// Settings from `deployment.json`, which is installed with the program and applies to all users. An empty URL disables
// the command that opens it.
struct Deployment {
    QUrl help = {};
    QUrl releaseNotes = {};
    QUrl otherProduct = {}; // web page about Pinfolio, another product of the same vendor
    QString debugAuthorName = QStringLiteral("QmHiddenLatch"); // author name that enables `commandDebugGarbageCollect`
};
