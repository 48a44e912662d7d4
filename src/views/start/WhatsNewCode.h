#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>
#include <QUrl>

// Finds the slides about the version: the markup files of a folder, in the order of their names, 9 before 10.
class WhatsNewCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QList<QUrl> slides READ slides CONSTANT)

public:
    static QList<QUrl> slides() { return slidesIn(QStringLiteral(":/qt/qml/Quillmark/Views/start/news")); }
    static QList<QUrl> slidesIn(const QString& folder);
};
