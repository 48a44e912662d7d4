#include <engine/inner/Document.h>

#include <algorithm>
#include <QRegularExpression>
#include <QStringEncoder>
#include <QTimeZone>

namespace rudu::inner {

BufferPtr makeBuffer(const QByteArray& data)
{
    return BufferPtr(call([&](fz_context* context) {
        return fz_new_buffer_from_copied_data(
            context, reinterpret_cast<const unsigned char*>(data.constData()), static_cast<std::size_t>(data.size()));
    }));
}

// Keeps ASCII text, because all viewers support it. Encodes other text as UTF-16 with a byte order mark.
QByteArray toPdfText(const QString& text)
{
    const auto isPlain = [](QChar c) { return c.unicode() < 0x7F && (c.unicode() >= 0x20 || c.isSpace()); };
    if (std::ranges::all_of(text, isPlain))
        return text.toLatin1();
    QStringEncoder encode(QStringConverter::Utf16BE, QStringConverter::Flag::WriteBom);
    return encode(text);
}

QByteArray toPdfDate(const QDateTime& date)
{
    const int offset = date.offsetFromUtc() / 60;
    return date.toString(QStringLiteral("'D:'yyyyMMddHHmmss")).toLatin1()
        + QStringLiteral("%1%2'%3'")
              .arg(offset < 0 ? '-' : '+')
              .arg(std::abs(offset) / 60, 2, 10, QChar('0'))
              .arg(std::abs(offset) % 60, 2, 10, QChar('0'))
              .toLatin1();
}

std::optional<QDateTime> fromPdfDate(const QByteArray& text)
{
    static const QRegularExpression form(QStringLiteral(
        R"(^\s*(?:D:)?(\d{4})(\d\d)?(\d\d)?(\d\d)?(\d\d)?(\d\d)?\s*(?:([-+Z])(?:(\d\d)(?:'?(\d\d))?)?)?)"));
    const auto match = form.match(QString::fromLatin1(text));
    if (!match.hasMatch())
        return std::nullopt;
    const auto part = [&](int index, int missing) {
        const QString digits = match.captured(index);
        return digits.isEmpty() ? missing : digits.toInt();
    };
    // Time zones differ from UTC by up to 14 hours. Malformed dates may contain more.
    int offset = part(8, 0) % 24 * 60 + part(9, 0);
    if (offset > 14 * 60)
        offset %= 14 * 60;
    if (match.captured(7) == u'-')
        offset = -offset;
    const QDate day(part(1, 0), part(2, 1), part(3, 1));
    const QTime time(part(4, 0), part(5, 0), part(6, 0));
    if (part(1, 0) == 0 || !day.isValid() || !time.isValid())
        return std::nullopt;
    return QDateTime(day, time, Qt::OffsetFromUTC, offset * 60);
}

} // namespace rudu::inner
