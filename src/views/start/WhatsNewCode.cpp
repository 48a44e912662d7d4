#include <views/start/WhatsNewCode.h>

#include <QCollator>
#include <QDir>

QList<QUrl> WhatsNewCode::slidesIn(const QString& folder)
{
    QStringList names = QDir(folder).entryList({QStringLiteral("*.qml")}, QDir::Files | QDir::CaseSensitive);
    QCollator order(QLocale::English); // the C locale does not support numeric mode
    order.setNumericMode(true);
    std::ranges::sort(names, order);
    QList<QUrl> slides;
    for (const QString& name : names)
        slides << QUrl(
            (folder.startsWith(u':') ? QStringLiteral("qrc") : QStringLiteral("file://")) + folder + u'/' + name);
    return slides;
}
