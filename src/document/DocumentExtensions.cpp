#include <document/DocumentExtensions.h>

#include <document/IPdfPage.h>
#include <document/SearchQueries.h>
#include <framework/Texts.h>
#include <geometry/PaperPatterns.h>

#include <QLocale>

#include <cmath>
#include <numbers>
#include <numeric>

namespace {

enum Trait {
    Shape = 1,
    Markup = 2,
    TextReview = 4,
    Widget = 8,
    Flattened = 16,
    Copied = 32,
    Commented = 64,
    Vertices = 128
};

// Returns nothing for values outside the enumeration.
std::optional<int> traitsOf(PdfAnnotationType type)
{
    switch (type) {
    case PdfAnnotationType::Rectangle:
    case PdfAnnotationType::Ellipse:
    case PdfAnnotationType::Path:
        return Shape | Markup | Flattened | Copied | Commented;
    case PdfAnnotationType::Line:
    case PdfAnnotationType::Polygon:
        return Shape | Markup | Flattened | Copied | Commented | Vertices;
    case PdfAnnotationType::TextHighlight:
    case PdfAnnotationType::TextUnderline:
    case PdfAnnotationType::TextStrikeout:
    case PdfAnnotationType::TextSquiggly:
        return TextReview | Markup | Flattened | Commented;
    case PdfAnnotationType::FreeText:
        return Markup | Flattened | Copied;
    case PdfAnnotationType::Note:
        return Markup | Copied | Commented;
    case PdfAnnotationType::WidgetCheckBox:
    case PdfAnnotationType::WidgetTextBox:
    case PdfAnnotationType::WidgetComboBox:
    case PdfAnnotationType::WidgetRadioButton:
    case PdfAnnotationType::WidgetSignature:
        return Widget;
    case PdfAnnotationType::Unknown:
    case PdfAnnotationType::Link:
        return 0;
    }
    return std::nullopt;
}

bool has(PdfAnnotationType type, Trait trait)
{
    return traitsOf(type).value_or(0) & trait;
}

bool hasOrThrow(PdfAnnotationType type, Trait trait)
{
    Guard::isInRange(traitsOf(type).has_value(), "type", QStringLiteral("There is no such kind of annotation."));
    return has(type, trait);
}

// Each arrangement has two consecutive values in DocLayoutMode. The second one is continuous.
enum class Arrangement { Single = 0, Double = 1, Cover = 2 };

bool isKnown(DocLayoutMode mode)
{
    return mode >= DocLayoutMode::Single && mode <= DocLayoutMode::CoverContinuous;
}

void checkMode(DocLayoutMode mode)
{
    Guard::isInRange(isKnown(mode), "mode", QStringLiteral("There is no such page layout."));
}

bool isArrangement(DocLayoutMode mode, Arrangement arrangement)
{
    checkMode(mode);
    return (static_cast<int>(mode) - 1) / 2 == static_cast<int>(arrangement);
}

DocLayoutMode arrange(DocLayoutMode mode, Arrangement arrangement)
{
    return static_cast<DocLayoutMode>(static_cast<int>(arrangement) * 2 + (isContinuous(mode) ? 2 : 1));
}

template <class TPaper, class A, class B> std::unique_ptr<IVectorGraphic> createPaper(const A& a, const B& b)
{
    return std::make_unique<TPaper>(TPaper::createForPage(a, b));
}

double worldUnitsPerPoint(const IPdfMeasure& measure)
{
    const auto scale = measure.scaleX();
    Guard::isTrue(!scale.empty(), QStringLiteral("The measure has no scale."), "measure");
    return scale.front()->multiplier();
}

double round(double value, int decimals)
{
    const double factor = std::pow(10, decimals);
    return std::nearbyint(value * factor) / factor; // rounds halves to the even neighbor
}

QString formatWholeNumber(double value)
{
    return QString::number(std::trunc(value), 'f', 0);
}

QString toFraction(double value)
{
    const int denominator = 32;
    const int numerator = static_cast<int>(std::nearbyint((value - std::trunc(value)) * denominator));
    const int divisor = std::gcd(numerator, denominator);
    return QStringLiteral("%1 %2/%3").arg(formatWholeNumber(value)).arg(numerator / divisor).arg(denominator / divisor);
}

QString formatLastUnit(double value, const IPdfNumberFormat& format)
{
    switch (format.format()) {
    case NumberFormatType::Decimal: {
        const int decimals = static_cast<int>(std::lround(std::log10(std::max(format.precision(), 1))));
        return QLocale().toString(round(value, decimals), 'f', decimals);
    }
    case NumberFormatType::Fraction:
        return toFraction(value);
    case NumberFormatType::Round:
        return QLocale().toString(round(value, 0), 'f', 0);
    case NumberFormatType::Truncate:
        return QLocale().toString(std::trunc(value), 'f', 0);
    }
    throw ArgumentOutOfRangeError(QStringLiteral("format"), QStringLiteral("There is no such number format."));
}

} // namespace

bool isShape(PdfAnnotationType type)
{
    return has(type, Shape);
}

bool isMarkup(PdfAnnotationType type)
{
    return has(type, Markup);
}

bool isTextReview(PdfAnnotationType type)
{
    return has(type, TextReview);
}

bool isWidget(PdfAnnotationType type)
{
    return has(type, Widget);
}

bool canBeFlattened(PdfAnnotationType type)
{
    return hasOrThrow(type, Flattened);
}

bool canBeCopied(PdfAnnotationType type)
{
    return hasOrThrow(type, Copied);
}

bool canHaveComments(PdfAnnotationType type)
{
    return hasOrThrow(type, Commented);
}

bool hasVertices(PdfAnnotationType type)
{
    return hasOrThrow(type, Vertices);
}

bool isContinuous(DocLayoutMode mode)
{
    checkMode(mode);
    return static_cast<int>(mode) % 2 == 0;
}

bool isSinglePage(DocLayoutMode mode)
{
    return isArrangement(mode, Arrangement::Single);
}

bool isDoublePage(DocLayoutMode mode)
{
    return isArrangement(mode, Arrangement::Double);
}

bool isCoverPage(DocLayoutMode mode)
{
    return isArrangement(mode, Arrangement::Cover);
}

DocLayoutMode asSinglePage(DocLayoutMode mode)
{
    return arrange(mode, Arrangement::Single);
}

DocLayoutMode asDoublePage(DocLayoutMode mode)
{
    return arrange(mode, Arrangement::Double);
}

DocLayoutMode asCoverPage(DocLayoutMode mode)
{
    return arrange(mode, Arrangement::Cover);
}

DocLayoutMode asContinuous(DocLayoutMode mode)
{
    return isKnown(mode) ? static_cast<DocLayoutMode>((static_cast<int>(mode) + 1) / 2 * 2) : mode;
}

DocLayoutMode asNonContinuous(DocLayoutMode mode)
{
    return isKnown(mode) ? static_cast<DocLayoutMode>((static_cast<int>(mode) - 1) / 2 * 2 + 1) : mode;
}

Matrix2D rotationBetween(const IPdfPage& from, const IPdfPage& to)
{
    return Matrix2D::createRotation(Angle(from.rotation()) - Angle(to.rotation()));
}

PaperSize displayedSize(const IPdfPage& page)
{
    const bool isSideways =
        page.rotation() == PageRotation::Clockwise90 || page.rotation() == PageRotation::Clockwise270;
    const Rectangle2D shown = page.cropBounds();
    const PaperSize upright(shown.width(), shown.height());
    return isSideways ? upright.rotated() : upright;
}

Point2D scrollTargetFor(const Rectangle2D& area, const IPdfPage& page)
{
    const Matrix2D upright = Matrix2D::createRotation(page.rotation());
    const double left = page.cropBounds().transform(upright).bounds().minX();
    return Point2D(left, area.transform(upright).bounds().maxY()).transform(upright.inverse());
}

std::vector<quint32> pagesWithoutAnnotations(IPdfDocForView& document)
{
    // Links are ignored, because they belong to the text, and many documents have them on every page.
    const auto isLink = [](const auto& annotation) { return annotation->type() == PdfAnnotationType::Link; };
    std::vector<quint32> numbers;
    for (const auto& page : document.getPages())
        if (!page->hasAnnotations() || std::ranges::all_of(page->searchAnnotations({}), isLink))
            numbers.push_back(page->pageNumber());
    return numbers;
}

Angle rotationOf(PhotoOrientation orientation)
{
    switch (orientation) {
    case PhotoOrientation::Rotate90:
        return std::numbers::pi / 2;
    case PhotoOrientation::Rotate180:
        return std::numbers::pi;
    case PhotoOrientation::Rotate270:
        return std::numbers::pi * 3 / 2;
    case PhotoOrientation::Unspecified:
    case PhotoOrientation::Normal:
    case PhotoOrientation::FlipHorizontal:
    case PhotoOrientation::FlipVertical:
    case PhotoOrientation::Transpose:
    case PhotoOrientation::Transverse:
        return 0;
    }
    throw ArgumentOutOfRangeError(QStringLiteral("orientation"), QStringLiteral("There is no such orientation."));
}

std::unique_ptr<IVectorGraphic> createGraphic(PageOverlayMode mode, const Rectangle2D& bounds)
{
    switch (mode) {
    case PageOverlayMode::None:
        return nullptr;
    case PageOverlayMode::Notebook:
        return createPaper<RuledPaper>(RuledPaperType::College, bounds);
    case PageOverlayMode::GreggRuled:
        return createPaper<RuledPaper>(RuledPaperType::Gregg, bounds);
    case PageOverlayMode::PitmanRuled:
        return createPaper<RuledPaper>(RuledPaperType::Pitman, bounds);
    case PageOverlayMode::GridLightBlueOneEighthInch:
        return createPaper<GraphPaper>(bounds, Length(0.003175));
    case PageOverlayMode::GridLightBlueOneQuarterInch:
        return createPaper<GraphPaper>(bounds, Length(0.00635));
    case PageOverlayMode::GridLightBlueOneHalfCentimeter:
        return createPaper<GraphPaper>(bounds, Length(0.005));
    case PageOverlayMode::GridLightBlueOneCentimeter:
        return createPaper<GraphPaper>(bounds, Length(0.01));
    case PageOverlayMode::GridEngineering:
        return createPaper<QuadrillePaper>(bounds, Length(0.005));
    case PageOverlayMode::IsometricLightBlueOneHalfInch:
        return createPaper<IsometricGridPaper>(bounds, Length(0.0127));
    case PageOverlayMode::IsometricLightBlueOneCentimeter:
        return createPaper<IsometricGridPaper>(bounds, Length(0.01));
    }
    throw ArgumentOutOfRangeError(QStringLiteral("mode"), QStringLiteral("There is no such page pattern."));
}

std::unique_ptr<IVectorGraphic> createGraphic(PageOverlayMode mode, const PaperSize& size)
{
    return createGraphic(mode, Rectangle2D(0, 0, size.dimensions().width(), size.dimensions().height()));
}

void pad(QString& text, TextElementType previousType, QStringView nextText)
{
    switch (previousType) {
    case TextElementType::Flow:
        text += u"\n\n";
        return;
    case TextElementType::Paragraph:
        text += u'\n';
        return;
    case TextElementType::Line:
        if (const LineBreak end = lineBreakAfter(text, nextText); end == LineBreak::WithinWord)
            text.chop(1);
        else if (end == LineBreak::BetweenWords && !text.endsWith(u' '))
            text += u' ';
        return;
    case TextElementType::Word:
    case TextElementType::Character:
    case TextElementType::None:
        return;
    case TextElementType::Page:
        break;
    }
    throw ArgumentOutOfRangeError(QStringLiteral("previousType"), QStringLiteral("Nothing follows a page."));
}

NumberFormats getRelevantList(const IPdfMeasure& measure, MeasureType type)
{
    switch (type) {
    case MeasureType::Distance:
        return measure.distance();
    case MeasureType::Area:
        return measure.area();
    case MeasureType::Volume:
        return measure.volume();
    }
    throw ArgumentOutOfRangeError(QStringLiteral("type"), QStringLiteral("There is no such measurement."));
}

double postScriptPointsPerUnit(const IPdfMeasure& measure)
{
    return 1 / worldUnitsPerPoint(measure);
}

Length lengthPerUnit(const IPdfMeasure& measure)
{
    return Length::fromPostScriptPoints(postScriptPointsPerUnit(measure));
}

QString convert(const IPdfMeasure& measure, Length length, MeasureType type)
{
    const NumberFormats formats = getRelevantList(measure, type);
    if (formats.empty() || measure.scaleX().empty())
        return {};

    const int dimensions = static_cast<int>(type) + 1;
    double value = length.asPostScriptPoints() * std::pow(worldUnitsPerPoint(measure), dimensions);
    QString text;
    for (const auto& format : formats) {
        value *= format->multiplier();
        const bool isLast = &format == &formats.back();
        const QString number = isLast ? formatLastUnit(value, *format) : formatWholeNumber(value);
        value -= std::trunc(value);
        text += format->prefix() + (format->isPrefix() ? format->units() + number : number + format->units())
            + format->suffix();
    }
    return text;
}
