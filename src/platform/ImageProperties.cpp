#include <framework/Logger.h>
#include <platform/ImageProperties.h>

#include <exiv2/exiv2.hpp>
#include <mutex>
#include <QFile>
#include <QImageReader>
#include <QTimeZone>

namespace {

// Returns the first non-empty value with one of these keys.
template <class TData> QString text(const TData& data, std::initializer_list<const char*> keys)
{
    for (const auto& entry : data)
        for (const auto* key : keys)
            if (entry.key() == key)
                if (const auto value = QString::fromStdString(entry.print()).trimmed(); !value.isEmpty())
                    return value;
    return {};
}

std::vector<QString> list(const QStringList& texts)
{
    return {texts.begin(), texts.end()};
}

QString title(const Exiv2::XmpData& xmp, const Exiv2::ExifData& exif)
{
    const auto found = xmp.findKey(Exiv2::XmpKey("Xmp.dc.title"));
    if (found != xmp.end())
        if (const auto* languages = dynamic_cast<const Exiv2::LangAltValue*>(&found->value()))
            return QString::fromStdString(languages->toString(0));
    return text(exif, {"Exif.Image.XPTitle", "Exif.Image.ImageDescription"});
}

std::vector<QString> keywords(const Exiv2::XmpData& xmp, const Exiv2::IptcData& iptc, const Exiv2::ExifData& exif)
{
    QStringList words;
    const auto found = xmp.findKey(Exiv2::XmpKey("Xmp.dc.subject"));
    if (found != xmp.end())
        for (int i = 0; i < int(found->count()); ++i)
            words << QString::fromStdString(found->toString(i));
    if (words.isEmpty())
        for (const auto& entry : iptc)
            if (entry.key() == "Iptc.Application2.Keywords")
                words << QString::fromStdString(entry.toString());
    if (words.isEmpty())
        words = text(exif, {"Exif.Image.XPKeywords"}).split(u';', Qt::SkipEmptyParts);
    return list(words);
}

std::vector<QString> peopleNames(const Exiv2::XmpData& xmp)
{
    QStringList names;
    for (const auto& entry : xmp) {
        const auto key = QString::fromStdString(entry.key());
        if (key.endsWith(QStringLiteral(":PersonDisplayName")) || key.endsWith(QStringLiteral("/mwg-rs:Name")))
            names << QString::fromStdString(entry.toString());
    }
    return list(names);
}

// Converts the rating from one to five stars to the scale of `FilePropertiesImage`.
quint32 rating(const Exiv2::XmpData& xmp, const Exiv2::ExifData& exif)
{
    constexpr quint32 ratings[] = {0, 1, 25, 50, 75, 99};
    auto stars = text(xmp, {"Xmp.xmp.Rating"});
    if (stars.isEmpty())
        stars = text(exif, {"Exif.Image.Rating"});
    return ratings[qBound(0, stars.toInt(), 5)];
}

// Cameras store their local time. Only newer ones also store its offset from UTC.
std::optional<QDateTime> dateTaken(const Exiv2::ExifData& exif)
{
    auto date =
        QDateTime::fromString(text(exif, {"Exif.Photo.DateTimeOriginal"}), QStringLiteral("yyyy:MM:dd HH:mm:ss"));
    const auto offset = text(exif, {"Exif.Photo.OffsetTimeOriginal"});
    if (date.isValid() && !offset.isEmpty())
        date = QDateTime::fromString(date.toString(QStringLiteral("yyyy-MM-ddTHH:mm:ss")) + offset, Qt::ISODate);
    return date.isValid() && date.date().year() > 1700 ? std::optional(date.toUTC()) : std::nullopt;
}

// Converts a GPS coordinate from degrees, minutes and seconds. The result is negative if the hemisphere starts with
// `negative`: S or W.
std::optional<double> degrees(const Exiv2::ExifData& exif, const char* key, const char* referenceKey, char negative)
{
    const auto found = exif.findKey(Exiv2::ExifKey(key));
    if (found == exif.end() || found->count() != 3)
        return std::nullopt;
    double result = 0;
    double unit = 1;
    for (long i = 0; i < 3; ++i, unit /= 60) {
        const auto [numerator, denominator] = found->toRational(i);
        if (denominator == 0)
            return std::nullopt;
        result += unit * numerator / denominator;
    }
    const auto reference = exif.findKey(Exiv2::ExifKey(referenceKey));
    return reference != exif.end() && reference->toString().starts_with(negative) ? -result : result;
}

qint64 orientationCode(const Exiv2::ExifData& exif)
{
    const auto found = exif.findKey(Exiv2::ExifKey("Exif.Image.Orientation"));
    if (found == exif.end() || found->count() == 0)
        return 0;
    const auto [numerator, denominator] = found->toRational();
    return denominator ? numerator / denominator : 0;
}

void readMetadata(const QString& path, FilePropertiesImage& properties)
{
    // Exiv2's XMP parser is not thread-safe.
    static std::mutex mutex;
    const std::lock_guard guard(mutex);
    Exiv2::LogMsg::setLevel(Exiv2::LogMsg::mute);

    const auto image = Exiv2::ImageFactory::open(QFile::encodeName(path).toStdString());
    image->readMetadata();
    const auto& exif = image->exifData();
    const auto& xmp = image->xmpData();
    properties.title = title(xmp, exif);
    properties.rating = rating(xmp, exif);
    properties.dateTaken = dateTaken(exif);
    properties.cameraModel = text(exif, {"Exif.Image.Model"});
    properties.cameraManufacturer = text(exif, {"Exif.Image.Make"});
    properties.keywords = keywords(xmp, image->iptcData(), exif);
    properties.latitude = degrees(exif, "Exif.GPSInfo.GPSLatitude", "Exif.GPSInfo.GPSLatitudeRef", 'S');
    properties.longitude = degrees(exif, "Exif.GPSInfo.GPSLongitude", "Exif.GPSInfo.GPSLongitudeRef", 'W');
    properties.orientation = mapPhotoOrientation(orientationCode(exif));
    properties.peopleNames = peopleNames(xmp);
}

} // namespace

FilePropertiesImage readImageProperties(const QString& path)
{
    FilePropertiesImage properties;
    const auto size = QImageReader(path).size();
    if (size.isValid()) {
        properties.width = static_cast<quint32>(size.width());
        properties.height = static_cast<quint32>(size.height());
    }
    try {
        readMetadata(path, properties);
    } catch (const std::exception&) {
        // Only logged, because the image itself may be valid.
        Logger::write(std::current_exception(), true, QStringLiteral("Unable to read the properties of an image."));
    }
    return properties;
}

PhotoOrientation mapPhotoOrientation(qint64 code)
{
    return code >= 1 && code <= 8 ? static_cast<PhotoOrientation>(code) : PhotoOrientation::Unspecified;
}
