#include <pdf/MeasureWriting.h>

#include <document/DataMeasure.h>

namespace {

constexpr std::pair<NumberFormatType, const char*> formatNames[] = {
    {NumberFormatType::Decimal, "D"},
    {NumberFormatType::Fraction, "F"},
    {NumberFormatType::Round, "R"},
    {NumberFormatType::Truncate, "T"},
};

const char* nameOf(NumberFormatType format)
{
    const auto* const row = std::ranges::find(formatNames, format, &std::pair<NumberFormatType, const char*>::first);
    Guard::isInRange(row != std::end(formatNames), "format", QStringLiteral("There is no such number format."));
    return row->second;
}

NumberFormatType formatOf(const rudu::Obj& name)
{
    for (const auto& [format, text] : formatNames)
        if (name.asName() == text)
            return format;
    return NumberFormatType::Decimal;
}

std::shared_ptr<const IPdfNumberFormat> readFormat(const rudu::Obj& dictionary)
{
    constexpr double maxPrecision = 1e9; // largest power of ten that fits into an int; /D is 100 for two decimals
    const auto format = std::make_shared<DataNumberFormat>();
    format->setMultiplier(dictionary.find("C").asNumber().value_or(1));
    format->setUnits(dictionary.find("U").asText().value_or(QStringLiteral("mm")));
    format->setPrefix(dictionary.find("PS").asText().value_or(QString()));
    format->setSuffix(dictionary.find("SS").asText().value_or(QString()));
    format->setIsPrefix(dictionary.find("O").asName() == "P");
    format->setPrecision(static_cast<int>(std::clamp(dictionary.find("D").asNumber().value_or(16), 1.0, maxPrecision)));
    format->setFormat(formatOf(dictionary.find("F")));
    return format;
}

NumberFormats readFormats(const rudu::Obj& array)
{
    constexpr int maxUnits = 16; // limits the work for malformed files
    NumberFormats formats;
    for (int i = 0, count = std::min(array.size(), maxUnits); i < count; ++i)
        formats.push_back(readFormat(array.at(i)));
    return formats;
}

void writeFormat(rudu::Obj dictionary, const IPdfNumberFormat& format)
{
    dictionary.put("Type", rudu::Name{"NumberFormat"});
    dictionary.put("C", format.multiplier());
    dictionary.put("U", format.units());
    dictionary.put("PS", format.prefix());
    dictionary.put("SS", format.suffix());
    dictionary.put("O", rudu::Name{format.isPrefix() ? "P" : "S"});
    dictionary.put("D", std::max(1, format.precision()));
    dictionary.put("F", rudu::Name{nameOf(format.format())});
}

void writeFormats(rudu::Obj dictionary, const char* key, const NumberFormats& formats)
{
    rudu::Obj array = dictionary.put(key, rudu::NewArray());
    for (const auto& format : formats)
        writeFormat(array.append(rudu::NewDict()), *format);
}

} // namespace

std::shared_ptr<const IPdfMeasure> RuduExtensions::getMeasure(const rudu::Obj& dictionary, const char* key)
{
    const rudu::Obj entry = dictionary.find(key);
    if (!entry.isDict())
        return nullptr;
    const auto measure = std::make_shared<DataMeasure>();
    measure->setRatioLabel(entry.find("R").asText().value_or(QString()));
    measure->setScaleX(readFormats(entry.find("X")));
    measure->setScaleY(entry.find("Y").isArray() ? readFormats(entry.find("Y")) : measure->scaleX());
    measure->setDistance(readFormats(entry.find("D")));
    measure->setArea(readFormats(entry.find("A")));
    measure->setVolume(readFormats(entry.find("V")));
    return measure;
}

void RuduExtensions::write(rudu::Obj dictionary, const IPdfMeasure& measure)
{
    dictionary.put("Type", rudu::Name{"Measure"});
    dictionary.put("Subtype", rudu::Name{"RL"});
    dictionary.put("R", measure.ratioLabel());
    writeFormats(dictionary, "X", measure.scaleX());
    writeFormats(dictionary, "D", measure.distance());
    writeFormats(dictionary, "A", measure.area());
    if (const NumberFormats scaleY = measure.scaleY(); !scaleY.empty())
        writeFormats(dictionary, "Y", scaleY);
    if (const NumberFormats volume = measure.volume(); !volume.empty())
        writeFormats(dictionary, "V", volume);
}

void RuduExtensions::write(rudu::Obj dictionary, const IPdfViewport& viewport)
{
    dictionary.put("Type", rudu::Name{"Viewport"});
    dictionary.put("BBox", viewport.bounds());
    dictionary.put("Name", viewport.name());
    dictionary.put("NM", viewport.id());
    if (const auto measure = viewport.measurement())
        write(dictionary.put("Measure", rudu::NewDict()), *measure);
    else
        dictionary.erase("Measure");
}
