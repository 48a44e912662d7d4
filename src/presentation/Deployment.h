#pragma once

#include <QUrl>

// Values that the distributor sets for all users. An empty URL disables the command that opens it.
struct Deployment {
    QUrl help = {};
    QUrl releaseNotes = {};
    QUrl otherProduct = {}; // page about Pinfolio, by the same vendor
    QString debugAuthorName = QStringLiteral("QmHiddenLatch"); // author name that enables `commandDebugGarbageCollect`
};
