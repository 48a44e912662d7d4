#include <framework/Errors.h>
#include <framework/Texts.h>

#include <algorithm>
#include <array>
#include <QLocale>
#include <QRegularExpression>

namespace {

constexpr quint64 bytesInKilobyte = 1024;
constexpr quint64 bytesInMegabyte = 1024 * bytesInKilobyte;
constexpr quint64 bytesInGigabyte = 1024 * bytesInMegabyte;

QString readable(quint64 bytes, quint64 unit, const char* name)
{
    return QLocale().toString(static_cast<double>(bytes) / static_cast<double>(unit), 'f', 2) + QLatin1String(name);
}

struct Ligature {
    char16_t character;
    const char16_t* letters;
};
// Without æ and œ, because these are letters in languages such as Danish and French.
constexpr Ligature ligatures[] = {
    {0x0132, u"IJ"},
    {0x0133, u"ij"},
    {0x1D6B, u"ue"},
    {0xA728, u"TZ"},
    {0xA729, u"tz"},
    {0xA732, u"AA"},
    {0xA733, u"aa"},
    {0xA734, u"AO"},
    {0xA735, u"ao"},
    {0xA736, u"AU"},
    {0xA737, u"au"},
    {0xA738, u"AV"},
    {0xA739, u"av"},
    {0xA73C, u"AY"},
    {0xA73D, u"ay"},
    {0xA74E, u"OO"},
    {0xA74F, u"oo"},
    {0xFB00, u"ff"},
    {0xFB01, u"fi"},
    {0xFB02, u"fl"},
    {0xFB03, u"ffi"},
    {0xFB04, u"ffl"},
    {0xFB05, u"\u017Ft"},
    {0xFB06, u"st"},
};

bool isWrittenWithoutSpaces(QChar character)
{
    const auto isIn = [character](char16_t first, char16_t last) { return character >= first && character <= last; };
    constexpr std::array scripts = {QChar::Script_Han, QChar::Script_Hiragana, QChar::Script_Katakana,
        QChar::Script_Thai, QChar::Script_Lao, QChar::Script_Khmer, QChar::Script_Myanmar};
    return std::ranges::count(scripts, character.script()) > 0 || isIn(0x3000, 0x303F) || isIn(0x30FB, 0x30FC)
        || isIn(0xFF00, 0xFF60); // CJK punctuation and full-width characters
}

// Accepts plain and quoted local parts. `label` also matches dots, so that it covers all parts of the domain before the
// top-level domain.
QRegularExpression emailPattern()
{
    const QString wide = QStringLiteral(R"(\x{A0}-\x{D7FF}\x{F900}-\x{FDCF}\x{FDF0}-\x{FFEF})");
    const QString atom = QStringLiteral(R"([a-z\d!#$%&'*+\-/=?^_`{|}~%1]+)").arg(wide);
    const QString space = QStringLiteral(R"((?:(?:[ \t]*\r\n)?[ \t]+)?)");
    const QString quoted =
        QStringLiteral(R"([\x01-\x08\x0b\x0c\x0e-\x1f\x7f!\x23-\x5b\x5d-\x7e%1]|\\[\x01-\x09\x0b-\x7f%1])").arg(wide);
    const QString local = QStringLiteral(R"((?:%1(?:\.%1)*|"(?:%2(?:%3))*%2"))").arg(atom, space, quoted);
    const QString inner = QStringLiteral(R"([a-z\d\-._~%1]*)").arg(wide);
    const QString label = QStringLiteral(R"([a-z\d%1](?:%2[a-z\d%1])?)").arg(wide, inner);
    const QString topLevel = QStringLiteral(R"([a-z%1](?:%2[a-z%1])?)").arg(wide, inner);
    return QRegularExpression(
        QStringLiteral(R"(^%1@%2\.%3\.?\z)").arg(local, label, topLevel), QRegularExpression::CaseInsensitiveOption);
}

// Whether a hyphen between these texts is part of the word, as in "Baden-Württemberg", "non-EU", "COVID-19" or
// "state-of-the-art", or of a web or email address. Hyphenation never divides a word before a digit, and rarely before
// a capital letter, except for names such as "McCarthy" and words in capitals.
bool isCompound(QStringView before, QStringView after)
{
    if (after.isEmpty())
        return false;
    // Words between two hyphens, also in French "semble-t-il" and "c'est-à-dire"
    constexpr std::array<QStringView, 6> links = {u"-and-", u"-of-", u"-t-", u"-the-", u"-to-", u"-à-"};
    const auto isLinked = [&](QStringView link) {
        return before.endsWith(link.chopped(1)) || after.startsWith(link.sliced(1));
    };
    const QStringView word = before.sliced(before.lastIndexOf(u' ') + 1);
    const bool isAddress = word.contains(u"://") || word.startsWith(u"www.") || word.contains(u'@');
    return isAddress || after.front().isDigit() || std::ranges::any_of(links, isLinked)
        || (after.front().isUpper() && !before.endsWith(u"Mc")
            && (before.back().isLower() || (after.size() > 1 && after[1].isLower())));
}

// Whether a hyphen between these texts replaces the rest of a word, as in "Ein- und Ausfuhr".
bool isSuspended(QStringView before, QStringView after)
{
    constexpr std::array conjunctions = {u"und", u"oder", u"sowie", u"bzw.", u"og", u"och", u"eller"};
    constexpr std::array<QStringView, 3> beginnings = {u"brig", u"lig", u"oper"}; // of "brigand", "ligand", "operand"
    const auto isBeginning = [&](QStringView text) { return before.endsWith(text, Qt::CaseInsensitive); };
    const QList<QStringView> words = after.split(u' ');
    if (words.front() == u"or") // may also be the end of "color", but not in "two- or three-dimensional"
        return words.value(1).contains(u'-');
    if (words.front() == u"and")
        return std::ranges::none_of(beginnings, isBeginning);
    return std::ranges::count(conjunctions, words.front()) > 0;
}

} // namespace

QByteArray fromHexToByteArray(const QString& hex)
{
    const QByteArray digits = hex.toLatin1();
    const bool isHex = digits.size() % 2 == 0
        && std::ranges::all_of(digits, [](char digit) { return std::isxdigit(static_cast<unsigned char>(digit)); });
    if (!isHex)
        throw FormatError(QStringLiteral("The text is not made of pairs of hexadecimal digits."));
    return QByteArray::fromHex(digits);
}

bool isValidEmailAddress(const QString& email)
{
    static const QRegularExpression pattern = emailPattern();
    return pattern.match(email).hasMatch();
}

QString expandLigature(QChar character)
{
    const auto* found = std::ranges::find(ligatures, character.unicode(), &Ligature::character);
    return found == std::end(ligatures) ? QString(character) : QString::fromUtf16(found->letters);
}

LineBreak lineBreakAfter(QStringView line, QStringView nextLine)
{
    if (line.isEmpty() || isWrittenWithoutSpaces(line.back()))
        return LineBreak::WithoutSpace;
    const QChar last = line.back();
    const QChar before = line.size() > 1 ? line[line.size() - 2] : u' ';
    constexpr QStringView hyphens = u"-\u2010";
    constexpr QStringView dashes = u"-\u2010\u2011\u2012\u2013\u2014";
    if (hyphens.contains(last) && isSuspended(line.chopped(1), nextLine))
        return LineBreak::BetweenWords;
    if (last == QChar::SoftHyphen
        || (hyphens.contains(last) && before.isLetter() && !isCompound(line.chopped(1), nextLine)))
        return LineBreak::WithinWord;
    if (dashes.contains(last) && !before.isSpace()) // the dash is part of the text, as in "1990–1995"
        return LineBreak::WithoutSpace;
    return LineBreak::BetweenWords;
}

QString normalizedForTextField(QString text)
{
    text.replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
    for (const QChar lineEnd : {QChar(u'\r'), QChar(QChar::LineSeparator), QChar(QChar::ParagraphSeparator)})
        text.replace(lineEnd, u'\n');
    return text.replace(QChar::Nbsp, u' ');
}

QString distinguishingFolder(const QString& path, const QStringList& pathsWithSameName)
{
    int first = -2;
    const auto isShared = [&](const QString& other) {
        return other != path && other.section(u'/', first) == path.section(u'/', first);
    };
    while (std::ranges::any_of(pathsWithSameName, isShared))
        --first;
    // Also returns the folders between the first difference and the file, because the first differing folder may
    // contain several files of this name.
    return path.section(u'/', first, -2);
}

QString createCountLabel(
    qint64 count, const QString& emptyFormat, const QString& singularFormat, const QString& pluralFormat)
{
    QString label = count == 0 ? emptyFormat : std::abs(count) == 1 ? singularFormat : pluralFormat;
    return label.replace(QStringLiteral("%1"), QString::number(count));
}

QString readableBytes(quint64 bytes)
{
    return QLocale().toString(bytes) + QStringLiteral(" B");
}

QString readableKiloBytes(quint64 bytes)
{
    return readable(bytes, bytesInKilobyte, " KB");
}

QString readableMegaBytes(quint64 bytes)
{
    return readable(bytes, bytesInMegabyte, " MB");
}

QString readableGigaBytes(quint64 bytes)
{
    return readable(bytes, bytesInGigabyte, " GB");
}

QString readableDate(const QDateTime& date)
{
    const QLocale locale;
    const QString format = locale.dateTimeFormat(QLocale::ShortFormat).remove(QStringLiteral(":ss"));
    return locale.toString(date.toLocalTime(), format);
}

QString readableFileSize(quint64 bytes)
{
    if (bytes < bytesInKilobyte)
        return readableBytes(bytes);
    if (bytes < bytesInMegabyte)
        return readableKiloBytes(bytes);
    return bytes < bytesInGigabyte ? readableMegaBytes(bytes) : readableGigaBytes(bytes);
}
