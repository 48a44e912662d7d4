#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>
#include <QUrl>

// Finds the slides for the news dialog: the QML files of a folder, sorted by name, with 9 before 10.
class WhatsNewCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QList<QUrl> slides READ slides CONSTANT)

public:
    static QList<QUrl> slides() { return slidesIn(QStringLiteral(":/qt/qml/Quillmark/Views/start/news")); }
    static QList<QUrl> slidesIn(const QString& folder);
};
