#pragma once

#include <QUrl>

// What whoever ships the program decides for all of its users. Without an address there is no link.
struct Deployment {
    QUrl help = {};
    QUrl releaseNotes = {};
    QUrl otherProduct = {}; // the makers' Pinfolio
    QString debugWord = QStringLiteral("QmHiddenLatch"); // as the author's name it opens the debug command
};
