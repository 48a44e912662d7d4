#include <engine/inner/Xfdf.h>

#include <engine/inner/Document.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <QRegularExpression>
#include <QXmlStreamReader>

namespace rudu::inner {

namespace {

enum class ValueFormat { Text, Name, Number, Numbers, Corners, Points, Color, Flags, Style };

// Maps an entry of the annotation dictionary to its XFDF attribute or element.
struct Mapping {
    const char* name;
    const char* key;
    const char* innerKey; // key in the dictionary under `key`; null if the value itself is there
    ValueFormat format;
};

constexpr Mapping attributes[] = {
    {"rect", "Rect", nullptr, ValueFormat::Numbers},
    {"name", "NM", nullptr, ValueFormat::Text},
    {"title", "T", nullptr, ValueFormat::Text},
    {"subject", "Subj", nullptr, ValueFormat::Text},
    {"date", "M", nullptr, ValueFormat::Text},
    {"creationdate", "CreationDate", nullptr, ValueFormat::Text},
    {"flags", "F", nullptr, ValueFormat::Flags},
    {"color", "C", nullptr, ValueFormat::Color},
    {"interior-color", "IC", nullptr, ValueFormat::Color},
    {"opacity", "CA", nullptr, ValueFormat::Number},
    {"icon", "Name", nullptr, ValueFormat::Name},
    {"IT", "IT", nullptr, ValueFormat::Name},
    {"coords", "QuadPoints", nullptr, ValueFormat::Corners},
    {"width", "BS", "W", ValueFormat::Number},
    {"dashes", "BS", "D", ValueFormat::Numbers},
    {"style", "BS", "S", ValueFormat::Style},
    {"intensity", "BE", "I", ValueFormat::Number},
};

constexpr Mapping elements[] = {
    {"contents", "Contents", nullptr, ValueFormat::Text},
    {"vertices", "Vertices", nullptr, ValueFormat::Points},
    {"defaultappearance", "DA", nullptr, ValueFormat::Text},
    {"defaultstyle", "DS", nullptr, ValueFormat::Text},
};

// Names of the annotation flags (/F), in the order of their bits.
constexpr std::array flagNames = {
    "invisible", "hidden", "print", "nozoom", "norotate", "noview", "readonly", "locked", "togglenoview"};

constexpr std::array<std::pair<const char*, const char*>, 5> styles = {
    {{"S", "solid"}, {"D", "dash"}, {"B", "bevelled"}, {"I", "inset"}, {"U", "underline"}}};

QString toText(const std::vector<double>& numbers)
{
    QStringList texts;
    for (const double number : numbers)
        texts += std::abs(number) < 0.0001 ? QStringLiteral("0") : QString::number(number, 'g', 9);
    return texts.join(',');
}

std::vector<double> toNumbers(const QString& text)
{
    static const QRegularExpression separators(QStringLiteral(R"([,;\s]+)"));
    std::vector<double> numbers;
    for (const QString& part : text.split(separators, Qt::SkipEmptyParts)) {
        bool isNumber = false;
        numbers.push_back(part.toDouble(&isNumber));
        if (!isNumber)
            throw FormatError(QStringLiteral("“%1” is not a number.").arg(part));
    }
    return numbers;
}

std::vector<double> toNumbers(const Point2D& point)
{
    return {point.x, point.y};
}

Point2D toPoint(const QString& text)
{
    const std::vector<double> numbers = toNumbers(text);
    return numbers.size() < 2 ? Point2D() : Point2D(numbers[0], numbers[1]);
}

// Returns an empty string if there is no value.
QString toText(const Obj& value, ValueFormat format)
{
    switch (format) {
    case ValueFormat::Text:
        return toXmlText(value.asText().value_or(QString()));
    case ValueFormat::Name:
        return QString::fromUtf8(value.asName().value_or(QByteArray()));
    case ValueFormat::Number:
        return value.asNumber() ? toText(std::vector{*value.asNumber()}) : QString();
    case ValueFormat::Numbers:
        return toText(value.asNumbers().value_or(std::vector<double>()));
    case ValueFormat::Corners:
        return toText(value.asNumbers(Obj::allNumbers).value_or(std::vector<double>()));
    case ValueFormat::Points: {
        QString text = toText(value, ValueFormat::Corners);
        // Every second comma separates two points.
        bool isBetweenPoints = true;
        for (QChar& character : text)
            if (character == ',' && (isBetweenPoints = !isBetweenPoints))
                character = ';';
        return text;
    }
    case ValueFormat::Color: {
        const auto color = Color::fromComponents(value.asNumbers().value_or(std::vector<double>()));
        if (!color)
            return {};
        const auto byte = [](double part) { return int(part * 255 + 0.5); };
        return QString::asprintf("#%02X%02X%02X", byte(color->red), byte(color->green), byte(color->blue));
    }
    case ValueFormat::Flags: {
        QStringList names;
        for (std::size_t bit = 0; bit < flagNames.size(); ++bit)
            if (value.asInt().value_or(0) & 1 << bit)
                names += QString::fromLatin1(flagNames[bit]);
        return names.join(',');
    }
    case ValueFormat::Style: {
        const QByteArray name = value.asName().value_or(QByteArray());
        const auto* const found = std::ranges::find(styles, name, &std::pair<const char*, const char*>::first);
        return found == styles.end() ? QString() : QString::fromLatin1(found->second);
    }
    }
    return {};
}

Value toValue(const QString& text, ValueFormat format)
{
    switch (format) {
    case ValueFormat::Text:
        return text;
    case ValueFormat::Name:
        return Name{text.toUtf8()};
    case ValueFormat::Number:
        if (const std::vector<double> numbers = toNumbers(text); !numbers.empty())
            return numbers.front();
        throw FormatError(QStringLiteral("“%1” is not a number.").arg(text));
    case ValueFormat::Numbers:
    case ValueFormat::Corners:
    case ValueFormat::Points:
        return toNumbers(text);
    case ValueFormat::Color: {
        static const QRegularExpression pattern(QStringLiteral(R"(\A#[0-9A-Fa-f]{6}\z)"));
        if (!pattern.match(text).hasMatch())
            throw FormatError(QStringLiteral("“%1” is not a color.").arg(text));
        const uint number = QStringView(text).mid(1).toUInt(nullptr, 16);
        return std::vector{(number >> 16 & 255) / 255.0, (number >> 8 & 255) / 255.0, (number & 255) / 255.0};
    }
    case ValueFormat::Flags: {
        int flags = 0;
        for (std::size_t bit = 0; bit < flagNames.size(); ++bit)
            if (text.split(',').contains(QLatin1String(flagNames[bit])))
                flags |= 1 << bit;
        return flags;
    }
    case ValueFormat::Style: {
        const auto* const found = std::ranges::find(styles, text, &std::pair<const char*, const char*>::second);
        return Name{found == styles.end() ? "S" : found->first};
    }
    }
    return text;
}

QString textOf(const Annot& annot, const Mapping& mapping)
{
    const Obj value = annot.obj().find(mapping.key);
    return toText(mapping.innerKey ? value.find(mapping.innerKey) : value, mapping.format);
}

void setText(Annot& annot, const Mapping& mapping, const QString& text)
{
    if (textOf(annot, mapping) == text)
        return;
    Obj dictionary = mapping.innerKey ? unsharedDictAt(annot.obj(), mapping.key) : annot.obj();
    dictionary.put(mapping.innerKey ? mapping.innerKey : mapping.key, toValue(text, mapping.format));
}

// Returns the plain text of rich text, which is XHTML.
QString readRichText(QXmlStreamReader& xml)
{
    QString text;
    bool isInParagraph = false; // white space between paragraphs only separates the elements
    for (int depth = 1; depth > 0 && !xml.hasError();) {
        xml.readNext();
        const bool isParagraph = xml.name() == u"p";
        if (xml.isStartElement()) {
            ++depth;
            if (xml.name() == u"br" || (isParagraph && !text.isEmpty()))
                text += '\n';
        } else if (xml.isEndElement()) {
            --depth;
        } else if (xml.isCharacters() && (isInParagraph || !xml.isWhitespace())) {
            text += xml.text();
        }
        if (isParagraph)
            isInParagraph = xml.isStartElement();
    }
    return text;
}

} // namespace

QString toXmlText(const QString& text)
{
    static const QRegularExpression lineEnds(QStringLiteral("\r\n?"));
    static const QRegularExpression forbidden(
        QStringLiteral("[^\\x{9}\\x{A}\\x{20}-\\x{D7FF}\\x{E000}-\\x{FFFD}\\x{10000}-\\x{10FFFF}]"));
    return QString(text).replace(lineEnds, QStringLiteral("\n")).remove(forbidden);
}

QString xfdfName(AnnotType type)
{
    return QString::fromLatin1(nameOf(type)).toLower();
}

AnnotType typeOfXfdf(QStringView name)
{
    for (int type = 0; type < int(AnnotType::Unknown); ++type)
        if (isMarkup(AnnotType(type)) && xfdfName(AnnotType(type)) == name)
            return AnnotType(type);
    return AnnotType::Unknown;
}

void writeXfdf(QXmlStreamWriter& xml, const Annot& annot, int pageNumber)
{
    const auto write = [&](const char* name, const QString& text) {
        if (!text.isEmpty())
            xml.writeAttribute(QLatin1String(name), text);
    };
    xml.writeStartElement(xfdfName(annot.type()));
    write("page", QString::number(pageNumber - 1));
    for (const Mapping& mapping : attributes)
        if (mapping.format != ValueFormat::Style || !annot.isCloudy())
            write(mapping.name, textOf(annot, mapping));
    if (annot.isCloudy())
        write("style", QStringLiteral("cloudy"));
    write("inreplyto", toXmlText(Annot(annot.obj().find("IRT")).uniqueId()));
    if (annot.obj().find("L")) {
        write("start", toText(toNumbers(annot.line().point1)));
        write("end", toText(toNumbers(annot.line().point2)));
    }
    if (annot.obj().find("LE").isArray()) {
        write("head", QString::fromUtf8(annot.startEnding()));
        write("tail", QString::fromUtf8(annot.endEnding()));
    }
    for (const Mapping& mapping : elements)
        if (const QString text = textOf(annot, mapping); !text.isEmpty())
            xml.writeTextElement(QLatin1String(mapping.name), text);
    const Obj strokes = annot.obj().find("InkList");
    if (strokes.isArray()) {
        xml.writeStartElement(QStringLiteral("inklist"));
        for (int i = 0, count = strokes.size(); i < count; ++i)
            xml.writeTextElement(QStringLiteral("gesture"), toText(strokes.at(i), ValueFormat::Points));
        xml.writeEndElement();
    }
    xml.writeEndElement();
}

QString readXfdf(QXmlStreamReader& xml, Annot& annot)
{
    const QXmlStreamAttributes xmlAttributes = xml.attributes();
    const auto has = [&](const char* name) { return xmlAttributes.hasAttribute(QLatin1String(name)); };
    const auto text = [&](const char* name) { return xmlAttributes.value(QLatin1String(name)).toString(); };
    for (const Mapping& mapping : attributes)
        if (has(mapping.name) && text(mapping.name) != u"cloudy")
            setText(annot, mapping, text(mapping.name));
    if (text("style") == u"cloudy" && !annot.isCloudy())
        annot.setCloudy(true);
    const QString start = toText(toNumbers(annot.line().point1));
    const QString end = toText(toNumbers(annot.line().point2));
    if (has("start") && has("end") && (text("start") != start || text("end") != end))
        annot.setLine({toPoint(text("start")), toPoint(text("end"))});
    if (has("head") || has("tail"))
        annot.setEndings(has("head") ? text("head").toUtf8() : "None", has("tail") ? text("tail").toUtf8() : "None");

    QString richText;
    while (xml.readNextStartElement()) {
        const auto* const mapping =
            std::ranges::find_if(elements, [&](const Mapping& p) { return xml.name() == QLatin1String(p.name); });
        if (mapping != std::end(elements)) {
            setText(annot, *mapping, xml.readElementText());
        } else if (xml.name() == u"inklist") {
            std::vector<std::vector<Point2D>> strokes;
            while (xml.readNextStartElement()) {
                const std::vector<double> numbers = toNumbers(xml.readElementText());
                strokes.emplace_back();
                for (std::size_t i = 0; i + 1 < numbers.size(); i += 2)
                    strokes.back().emplace_back(numbers[i], numbers[i + 1]);
            }
            annot.setInkStrokes(strokes);
        } else if (xml.name() == u"contents-richtext") {
            richText = readRichText(xml);
        } else {
            xml.skipCurrentElement();
        }
    }
    if (annot.contents().isEmpty() && !richText.isEmpty())
        annot.setContents(richText);
    return text("inreplyto");
}

} // namespace rudu::inner
