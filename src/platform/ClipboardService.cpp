#include <framework/Guard.h>
#include <framework/Logger.h>
#include <platform/ClipboardService.h>
#include <platform/FileService.h>
#include <platform/FileWrapper.h>
#include <platform/X11Clipboard.h>

#include <algorithm>
#include <array>
#include <QBuffer>
#include <QClipboard>
#include <QFile>
#include <QFileInfo>
#include <QGuiApplication>
#include <QImage>
#include <QImageReader>
#include <QMimeData>
#include <QMimeDatabase>
#include <QUrl>

namespace {

const char* encoderName(ImageFormat format)
{
    constexpr std::array names = {"bmp", "gif", "jpeg", "jxr", "png", "tiff"};
    const auto index = static_cast<size_t>(format);
    Guard::isInRange(index < names.size(), "format", QStringLiteral("There is no such image format."));
    return names[index];
}

bool belongsToX11Program()
{
    return QGuiApplication::platformName() == u"xcb" && !QGuiApplication::clipboard()->ownsClipboard();
}

// Returns the content of the clipboard. Returns null if an X11 program owns it and does not respond, because Qt would
// wait for that program once per type, and block the UI thread for minutes.
Task<const QMimeData*> readClipboard()
{
    if (belongsToX11Program()) {
        co_await toPool();
        const bool isAnswered = !readX11Clipboard("TARGETS").isEmpty();
        co_await toUi();
        if (!isAnswered)
            co_return nullptr;
    }
    co_return QGuiApplication::clipboard()->mimeData();
}

// Returns the MIME type of an encoded image, preferably the wanted one. Empty if the clipboard contains none.
QString offeredImageType(const QMimeData& content, const QString& wanted)
{
    const QStringList types = content.formats();
    if (types.contains(wanted))
        return wanted;
    const auto readable = QImageReader::supportedMimeTypes();
    const auto found =
        std::ranges::find_if(types, [&](const QString& type) { return readable.contains(type.toLatin1()); });
    return found == types.end() ? QString() : *found;
}

// Whether the text is the SVG source of a copied drawing, which programs such as Inkscape also offer as text.
bool isSvgSource(const QMimeData& content, const QString& text)
{
    return content.hasFormat(QStringLiteral("image/svg+xml")) && text.startsWith(u'<') && text.contains(u"<svg")
        && !offeredImageType(content, QStringLiteral("image/png")).isEmpty();
}

Task<QByteArray> readContent(QString type)
{
    if (!belongsToX11Program())
        co_return QGuiApplication::clipboard()->mimeData()->data(type);
    co_await toPool();
    co_return readX11Clipboard(type.toLatin1());
}

} // namespace

bool ClipboardService::isSupportedImageExtension(const QString& fileExtension)
{
    return std::ranges::find(imageExtensions(), fileExtension) != imageExtensions().end();
}

void ClipboardService::addText(const QString& text)
{
    QGuiApplication::clipboard()->setText(text);
}

Task<std::optional<QString>> ClipboardService::tryGetText()
{
    const auto* const content = co_await readClipboard();
    // Ignores copied files, because file managers also offer their paths as text.
    const auto urls = content ? content->urls() : QList<QUrl>();
    const bool isText = content && content->hasFormat(QStringLiteral("text/plain"))
        && std::ranges::none_of(urls, [](const QUrl& url) { return url.isLocalFile(); });
    if (!isText)
        co_return std::nullopt;
    const QString text = content->text();
    co_return isSvgSource(*content, text) ? std::nullopt : std::optional(text);
}

// Also returns image files in unsupported formats, such as HEIC, so that the user gets a message about them. Omits
// these files if the clipboard contains a bitmap, because some programs copy an image both as a file and as a bitmap.
Task<std::vector<std::shared_ptr<IFile>>> ClipboardService::tryGetImages()
{
    const auto* const content = co_await readClipboard();
    const auto urls = content ? content->urls() : QList<QUrl>();
    const bool hasBitmap = content && content->hasImage();
    co_await toPool(); // a network mount may be slow
    const auto isImage = [&](const QFileInfo& file) {
        if (isSupportedImageExtension(u'.' + file.suffix().toLower()))
            return true;
        const auto type = QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
        return !hasBitmap && type.name().startsWith(u"image/");
    };
    std::vector<std::shared_ptr<IFile>> images;
    for (const auto& url : urls) {
        const QFileInfo file(url.toLocalFile());
        if (!file.isFile() || !isImage(file))
            continue;
        // `isFile` may use cached attributes of a network mount. Opening the file waits for the server, so that the
        // time limit of the caller applies.
        (void)QFile(file.filePath()).open(QIODevice::ReadOnly);
        images.push_back(std::make_shared<FileWrapper>(file.filePath(), StorageType::External));
    }
    co_return images;
}

// If the clipboard offers the image in the requested format, returns it unchanged, because decoding and encoding a
// photo takes long.
Task<std::optional<EncodedImage>> ClipboardService::tryGetBitmap(ImageFormat format)
{
    const auto* const encoder = encoderName(format);
    const QString wanted = QStringLiteral("image/") + QLatin1String(encoder);
    const auto* const content = co_await readClipboard();
    if (!content)
        co_return std::nullopt;
    const QString offered = offeredImageType(*content, wanted);
    QImage image = offered.isEmpty() ? QGuiApplication::clipboard()->image() : QImage();
    if (offered.isEmpty() && image.isNull())
        co_return std::nullopt;
    QByteArray file;
    if (!offered.isEmpty())
        file = co_await readContent(offered);
    co_await toPool();
    if (offered != wanted) {
        if (image.isNull()) {
            QBuffer source(&file);
            QImageReader reader(&source);
            reader.setAutoTransform(true); // applies the EXIF orientation
            image = reader.read();
        }
        QBuffer encoded(&file);
        encoded.open(QIODevice::WriteOnly | QIODevice::Truncate);
        image.save(&encoded, encoder);
    }
    auto stream = std::make_unique<QBuffer>();
    stream->setData(file);
    stream->open(QIODevice::ReadWrite);
    const QSize size = QImageReader(stream.get()).size();
    stream->seek(0);
    if (!size.isValid()) {
        Logger::write(SeverityLevel::Error, QStringLiteral("Failed to read bitmap from the clipboard"));
        co_return std::nullopt;
    }
    co_return EncodedImage{std::move(stream), quint32(size.width()), quint32(size.height())};
}

// Replaces the content with a private MIME type instead of clearing the clipboard, because some desktops restore the
// old text if the clipboard is empty.
void ClipboardService::clear()
{
    auto* const mark = new QMimeData;
    mark->setData(QStringLiteral("application/x-quillmark-cleared"), "1");
    QGuiApplication::clipboard()->setMimeData(mark);
}
