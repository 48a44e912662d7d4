#include <pdf/AppearanceWriting.h>

#include <document/DataAppearance.h>
#include <engine/ElementBuilder.h>
#include <engine/PDFDoc.h>
#include <pdf/PdfRuduAppearance.h>
#include <pdf/RuduExtensions.h>

#include <QRegularExpression>

namespace {

void setPaint(rudu::GraphicsState& state, const VectorElementBase2D& element)
{
    // Leaves the opacity of a missing stroke or fill at 1, because some printers rasterize pages that contain
    // transparency.
    state.strokeColor = RuduExtensions::toRudu(element.stroke);
    if (element.hasStroke())
        state.strokeOpacity = element.stroke.alpha() / 255.0;
    state.lineWidth = element.strokeThickness;
    state.miterLimit = element.miterLimit();
    state.lineCap = element.startCap;
    state.lineJoin = element.lineJoin;
    state.fillColor = RuduExtensions::toRudu(element.fill);
    if (element.hasFill())
        state.fillOpacity = element.fill.alpha() / 255.0;
    state.blendMode = element.blendMode;
    state.transform = element.transform;
}

rudu::Element elementFrom(const rudu::ElementBuilder& builder, const Path2D& path)
{
    rudu::Element element = builder.createPath(path.data);
    element.isStroked = path.hasStroke();
    element.isFilled = path.hasFill();
    setPaint(element.state, path);
    return element;
}

QString withoutEmptyLines(QString text)
{
    text.replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
    return text.split(QChar('\n'), Qt::SkipEmptyParts).join(QChar('\n'));
}

rudu::TextMode textMode(const Text2D& text)
{
    if (text.hasFill())
        return text.hasStroke() ? rudu::TextMode::FillAndStroke : rudu::TextMode::Fill;
    return text.hasStroke() ? rudu::TextMode::Stroke : rudu::TextMode::Invisible;
}

rudu::Element elementFrom(const rudu::ElementBuilder& builder, const Text2D& text)
{
    rudu::Element element = builder.createText(withoutEmptyLines(text.text()), text.fontFamily, text.fontSize);
    element.text.lineHeight = text.lineHeight;
    // Raises the baseline, so that the descenders are inside the box. The origin of a Text2D is the lower edge of its
    // box, but that of PDF text is the baseline.
    element.text.rise = text.lineHeight * 0.2;
    element.text.mode = textMode(text);
    setPaint(element.state, text);
    return element;
}

rudu::Element elementFrom(const rudu::ElementBuilder& builder, const IPdfImage& image)
{
    rudu::Element element = builder.createImage(image.stream());
    element.state.fillOpacity = image.opacity();
    return element;
}

// Copies the appearance stream that the record duplicates, because a stream by other software may contain more than
// paths and images. Returns null if the record is not a duplicate.
rudu::Obj copyDuplicatedAppearance(rudu::PDFDoc& document, const IPdfAppearance& record)
{
    const auto* const data = dynamic_cast<const DataAppearance*>(&record);
    const auto source =
        data ? std::dynamic_pointer_cast<const PdfRuduAppearance>(data->duplicatedAppearance()) : nullptr;
    if (!source)
        return {};
    rudu::Obj copy = document.copyObject(source->ruduObject());
    copy.put("BBox", record.bounds());
    copy.put("Matrix", record.matrix());
    return copy;
}

} // namespace

rudu::Obj RuduExtensions::createAppearance(rudu::PDFDoc& document, const std::shared_ptr<const IPdfAppearance>& record)
{
    if (!record)
        return {};
    if (rudu::Obj copy = copyDuplicatedAppearance(document, *record))
        return copy;
    const rudu::ElementBuilder builder(document);
    rudu::ElementWriter writer(document);
    for (const Path2D& path : record->paths())
        writer.write(elementFrom(builder, path));
    for (const auto& image : record->images())
        writer.write(elementFrom(builder, *image));
    for (const Text2D& text : record->text())
        writer.write(elementFrom(builder, text));
    return writer.finishForm(record->bounds(), record->matrix());
}

void RuduExtensions::write(rudu::ElementWriter& writer, rudu::PDFDoc& document, const IVectorElement2D& element)
{
    const rudu::ElementBuilder builder(document);
    std::visit([&](const auto& kind) { writer.write(elementFrom(builder, kind)); }, element);
}

Path2D RuduExtensions::asPath(const rudu::Element& element)
{
    const rudu::GraphicsState& state = element.state;
    Path2D path(element.path);
    if (element.isFilled)
        path.fill = toPortable(state.fillColor, state.fillOpacity);
    if (element.isStroked)
        path.stroke = toPortable(state.strokeColor, state.strokeOpacity);
    path.strokeThickness = static_cast<float>(std::max(0.0, state.lineWidth));
    path.startCap = path.endCap = state.lineCap;
    path.lineJoin = state.lineJoin;
    path.setMiterLimit(std::max(1.0, state.miterLimit));
    path.blendMode = state.blendMode;
    path.transform = state.transform;
    return path;
}

rudu::Obj RuduExtensions::repaint(
    const rudu::Obj& appearance, ColorComponents before, ColorComponents now, bool keepsFill)
{
    if (before.alpha() != now.alpha()) // not supported, because a stream can set the opacity in many ways
        return {};
    static const QRegularExpression textOrPaint(
        QStringLiteral(R"(\((?:\\.|[^()\\]|(?R))*+\)|(?<!\S)((?:[\d.]+\s+)+)(RG|rg|SCN?|scn?|[GgKk])\b)"));
    const rudu::Color color = toRudu(now);
    const auto paint = QStringLiteral("%1 %2 %3 ").arg(color.red).arg(color.green).arg(color.blue);
    const QString content = QString::fromLatin1(appearance.streamData());
    QString repainted;
    qsizetype end = 0;
    for (auto matches = textOrPaint.globalMatch(content); matches.hasNext();) {
        const auto match = matches.next();
        if (!match.hasCaptured(1)) // the match is a string, which is not changed
            continue;
        std::vector<double> components;
        for (const QString& number : match.captured(1).simplified().split(QChar(' ')))
            components.push_back(number.toDouble());
        const auto found = rudu::Color::fromComponents(components);
        const QString setter = match.captured(2);
        if (!found || toPortable(*found) != before.withAlpha(255) || (setter.isLower() && keepsFill))
            continue;
        const bool isRgb = components.size() == 3;
        if (!isRgb && setter.startsWith(QChar('s'), Qt::CaseInsensitive))
            // Not supported, because an RGB operator would also change the color space, which later color operators
            // rely on.
            return {};
        const auto inRgb = setter.isLower() ? QStringLiteral("rg") : QStringLiteral("RG");
        repainted += content.mid(end, match.capturedStart() - end) + paint + (isRgb ? setter : inRgb);
        end = match.capturedEnd();
    }
    if (end == 0)
        return {};
    rudu::Obj copy = appearance.document()->copyObject(appearance);
    copy.setStreamData((repainted + content.mid(end)).toLatin1());
    return copy;
}
