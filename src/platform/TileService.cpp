#include <framework/ReplaceFile.h>
#include <platform/NotificationXml.h>
#include <platform/TileService.h>

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

namespace {

QString launcherPath(const QString& name)
{
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation));
    folder.mkpath(QStringLiteral("."));
    return folder.filePath(name + QStringLiteral(".desktop"));
}

// Uses a hash as the file name, because a token may contain any text.
QString tilePath(const QString& id)
{
    const auto hash = QCryptographicHash::hash(id.toUtf8(), QCryptographicHash::Sha1).toHex();
    return launcherPath(QStringLiteral("quillmark-tile-") + QString::fromLatin1(hash));
}

QString entryText(QString text)
{
    return text.replace(u'\\', QStringLiteral("\\\\"))
        .replace(u'\n', QStringLiteral("\\n"))
        .replace(u'\r', QStringLiteral("\\r"))
        .replace(u'\t', QStringLiteral("\\t"));
}

// Quotes an argument for the `Exec` key of a desktop entry.
QString entryArgument(const QString& argument)
{
    QString quoted(u'"');
    for (const auto c : argument) {
        if (QStringView(u"\"`$\\").contains(c))
            quoted += u'\\';
        quoted += c;
        if (c == u'%')
            quoted += c;
    }
    return entryText(quoted + u'"');
}

void writeLauncher(const QString& path, const NotificationXml::Notification& notification, const QString& arguments)
{
    const QUrl image(notification.image);
    const QStringList lines{QStringLiteral("[Desktop Entry]"), QStringLiteral("Type=Application"),
        QStringLiteral("Categories=Office;Viewer;"), QStringLiteral("Name=") + entryText(notification.texts.front()),
        QStringLiteral("Icon=") + entryText(image.isLocalFile() ? image.toLocalFile() : notification.image),
        QStringLiteral("Exec=") + entryArgument(QCoreApplication::applicationFilePath()) + u' ' + arguments, {}};
    replaceFile(path, lines.join(u'\n').toUtf8());
}

QString binding(const char* name, const char* fallback, const QString& image, const std::vector<QString>& texts)
{
    const auto other = fallback ? QStringLiteral(" fallback='") + QLatin1String(fallback) + u'\'' : QString();
    return QStringLiteral("<binding template='") + QLatin1String(name) + u'\'' + other + u'>'
        + NotificationXml::image(image) + NotificationXml::texts(texts) + QStringLiteral("</binding>");
}

QString tile(const QString& bindings)
{
    return QStringLiteral("<tile><visual version='2'>") + bindings + QStringLiteral("</visual></tile>");
}

const Dimensions small{70, 70};
const Dimensions square{150, 150};
const Dimensions wide{310, 150};
const Dimensions large{310, 310};

Task<> writeTile(QString id, QString title, ITileService::CreateThumbnail createThumbnail)
{
    const auto squareImage = co_await createThumbnail(id, square);
    const auto wideImage = co_await createThumbnail(id, wide);
    const auto largeImage = co_await createThumbnail(id, large);
    const auto content =
        TileService::createNotification(title, squareImage.toString(), wideImage.toString(), largeImage.toString());
    co_await toPool();
    auto notification = NotificationXml::read(content);
    if (notification.texts.empty())
        notification.texts.push_back(QStringLiteral("Quillmark"));
    writeLauncher(tilePath(id), notification, QStringLiteral("--tile ") + entryArgument(id));
}

} // namespace

std::vector<Dimensions> TileService::supportedDimensions() const
{
    return {{30, 30}, small, square, wide, large};
}

Task<bool> TileService::exists(QString id)
{
    co_return QFileInfo::exists(tilePath(id));
}

Task<bool> TileService::createOrUpdate(QString id, QString title, CreateThumbnail onCreateThumbnail)
{
    co_await onCreateThumbnail(id, small);
    co_await writeTile(id, title, onCreateThumbnail);
    co_return true;
}

Task<bool> TileService::remove(QString id)
{
    const auto path = tilePath(id);
    co_return !QFileInfo::exists(path) || QFile::remove(path);
}

Task<bool> TileService::updateIfExists(QString id, QString title, CreateThumbnail onCreateThumbnail)
{
    if (!QFileInfo::exists(tilePath(id)))
        co_return false;
    co_await writeTile(id, title, onCreateThumbnail);
    co_return true;
}

// Does nothing, because only the installation writes the program's own launcher. Other users could read the names of
// recent files there, and the launcher would start whichever copy of the program has written it last.
Task<bool> TileService::updatePrimary(QString /*title*/, std::vector<QString> /*recentFiles*/)
{
    co_return true;
}

QString TileService::createNotification(
    const QString& title, const QString& squareImage, const QString& wideImage, const QString& largeImage)
{
    return tile(binding("TileSquare150x150PeekImageAndText04", "TileSquarePeekImageAndText04", squareImage, {title})
        + binding("TileWide310x150ImageAndText01", "TileWideImageAndText01", wideImage, {title})
        + binding("TileSquare310x310ImageAndText01", nullptr, largeImage, {title}));
}
