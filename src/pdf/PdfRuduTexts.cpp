#include <pdf/PdfRuduTexts.h>

#include <algorithm>
#include <array>
#include <engine/ElementReader.h>
#include <geometry/ICanvasService.h>
#include <geometry/Polygon2D.h>
#include <pdf/AnnotationWriting.h>
#include <pdf/RuduExtensions.h>

namespace {

constexpr double defaultFontSize = 12; // if the file does not specify one

rudu::DefaultAppearance entryStyleOf(const rudu::Annot& freeText)
{
    return freeText.defaultAppearance().value_or(rudu::DefaultAppearance());
}

// Returns the text style of the appearance stream if /DA is not reliable: it has no color, is malformed, or is
// overridden by a style sheet. Otherwise returns nothing.
std::optional<rudu::DefaultAppearance> drawnStyleOf(const rudu::Annot& freeText)
{
    const QByteArray entry = freeText.obj().find("DA").asBytes().value_or(QByteArray()).simplified();
    const auto isColor = [](const QByteArray& word) { return word == "g" || word == "rg" || word == "k"; };
    const bool hasColor = std::ranges::any_of(entry.split(' '), isColor);
    const bool isMalformed = entry.contains("//"); // a font without a name
    const bool hasStyleSheet = bool(freeText.obj().find("DS"));
    if ((hasColor && !isMalformed && !hasStyleSheet) || !freeText.appearance())
        return std::nullopt;
    const rudu::ElementReader reader(freeText.appearance());
    const auto text = std::ranges::find(reader.elements(), rudu::Element::Type::Text, &rudu::Element::type);
    if (text == reader.elements().end())
        return std::nullopt;
    auto style = entryStyleOf(freeText);
    style.fill = text->state.fillColor;
    if (isMalformed)
        style.fontSize = text->text.fontSize * std::hypot(text->state.transform.m21, text->state.transform.m22);
    return style;
}

struct Frame {
    std::optional<rudu::Color> fill;
    std::optional<rudu::Color> stroke;
};

// Returns the background and border that other software has drawn behind the text, which may differ from the values in
// the annotation dictionary. Returns nothing for appearances by this program, which begin with invisible text, and for
// callouts, which also contain an arrow.
std::optional<Frame> drawnFrameOf(const rudu::Annot& freeText)
{
    if (!freeText.appearance().find("Resources").find("Font") || !freeText.leader().empty())
        return std::nullopt;
    const rudu::ElementReader reader(freeText.appearance());
    const Rectangle2D box = freeText.appearance().find("BBox").asRectangle().value_or(Rectangle2D());
    const auto isUnderline = [&](const rudu::Element& element) {
        const Path2D drawn(element.path.clone(element.state.transform));
        return drawn.computeBounds().shortestSide() < box.shortestSide() / 4;
    };
    Frame frame;
    for (const rudu::Element& element : reader.elements()) {
        if (element.type == rudu::Element::Type::Text)
            return element.text.mode == rudu::TextMode::Invisible ? std::nullopt : std::optional(frame);
        if (element.path.figures.empty())
            continue;
        if (element.isFilled && !frame.fill && !isUnderline(element))
            frame.fill = element.state.fillColor;
        if (element.isStroked && !frame.stroke)
            frame.stroke = element.state.strokeColor;
    }
    return std::nullopt;
}

// Distances between the bounds and the text box (/RD): left, top, right, bottom.
using Margins = std::array<double, 4>;

Margins marginsOf(const rudu::Annot& freeText)
{
    Margins margins = {};
    if (const auto numbers = freeText.obj().find("RD").asNumbers(); numbers && numbers->size() == margins.size())
        std::ranges::transform(*numbers, margins.begin(), [](double number) { return std::max(0.0, number); });
    return margins;
}

Margins scaledMargins(const Margins& margins, const Matrix2D& m)
{
    const double scaleX = std::hypot(m.m11, m.m12);
    const double scaleY = std::hypot(m.m21, m.m22);
    return {margins[0] * scaleX, margins[1] * scaleY, margins[2] * scaleX, margins[3] * scaleY};
}

Rectangle2D withoutMargins(const Rectangle2D& bounds, const Margins& margins)
{
    const auto [left, top, right, bottom] = margins;
    if (left + right >= bounds.width() || top + bottom >= bounds.height())
        return bounds;
    return {bounds.minX() + left, bounds.minY() + bottom, bounds.maxX() - right, bounds.maxY() - top};
}

std::vector<Point2D> transformed(std::vector<Point2D> points, const Matrix2D& matrix)
{
    for (Point2D& point : points)
        point = point.transform(matrix);
    return points;
}

// Returns the distance from `top` to the lower edge of the text, rounded up to whole lines. `toDisplay` applies the
// rotation of the page.
double heightOfText(const DataAppearance& text, double fontSize, double top, const Matrix2D& toDisplay)
{
    constexpr double tolerance = 0.05; // in lines; long descenders may extend this far below their line
    const double line = ICanvasService::lineHeight * fontSize;
    double lines = 0;
    for (const Path2D& path : text.paths())
        if (const Rectangle2D ink = path.computeBounds(); ink.hasDimensions())
            lines = std::max(lines, (top - ink.transform(toDisplay).bounds().minY()) / line);
    return std::ceil(lines - tolerance) * line;
}

Path2D drawLeader(const std::vector<Point2D>& points, LineEndStyle end, UFloat width, ColorComponents color)
{
    Path2D leader = LineArrow::create({points[0], points[1]}, end, LineEndStyle::None, width, color);
    leader.data.figures.push_back(PathFigure2D::createAsLines(std::span(points).subspan(1)));
    return leader;
}

} // namespace

struct PdfRuduFreeText::Values : MarkupValues, TextStyle {
    // Style of the box. This program only creates boxes without background and border.
    ColorComponents background;
    ColorComponents border;
    UFloat borderWidth;
    Margins margins;
    // Callout line from its target to the box, in page space. Empty for other text.
    std::vector<Point2D> leader;
    LineEndStyle leaderEnd;
    UFloat leaderWidth;
};

std::shared_ptr<AnnotationValues> PdfRuduFreeText::readValues() const
{
    auto values = std::make_shared<Values>();
    readInto(*values);
    const auto style = drawnStyleOf(ruduAnnotation()).value_or(entryStyleOf(ruduAnnotation()));
    values->fontSize = static_cast<float>(style.fontSize > 0 ? style.fontSize : defaultFontSize);
    values->foreground = RuduExtensions::toPortable(style.fill, values->opacity);
    if (values->foreground.isTransparent())
        values->foreground = ColorPalette::black;
    const auto frame = drawnFrameOf(ruduAnnotation());
    if (const auto color = frame ? frame->fill : ruduAnnotation().color())
        values->background = RuduExtensions::toPortable(*color, values->opacity);
    values->border =
        RuduExtensions::toPortable(frame ? frame->stroke.value_or(style.stroke) : style.stroke, values->opacity);
    values->leaderWidth = static_cast<float>(ruduAnnotation().borderWidth());
    // If /BS and /Border are missing, `borderWidth` returns the default of one point, but the text box is drawn without
    // a border.
    const bool hasBorder = ruduObject().find("BS") || ruduObject().find("Border");
    if (hasBorder && (!frame || frame->stroke))
        values->borderWidth = values->leaderWidth;
    values->margins = marginsOf(ruduAnnotation());
    values->leader = ruduAnnotation().leader();
    values->leaderEnd = RuduExtensions::toPortable(ruduObject().find("LE").asName().value_or("None"));
    const int degrees = ruduObject().find("Rotate").asInt().value_or(0);
    values->pageRotation = PageRotation((degrees / 90 % 4 + 4) % 4 * 90);
    return values;
}

TextStyle PdfRuduFreeText::style() const
{
    return *values<Values>();
}

std::shared_ptr<IAnnotEditArgs> PdfRuduFreeText::edit(const IAnnotEditArgs& args)
{
    const auto previous = createEditArgs(*this);
    const auto& requested = editArgsFor(*previous, args);
    const UFloat size = static_cast<float>(requested.fontSize.value_or(fontSize()));
    const ColorComponents color = requested.foreground.value_or(foreground());
    if (color != foreground())
        previous->foreground = foreground();
    if (std::abs(size - fontSize()) > 0.01)
        previous->fontSize = fontSize();
    if (previous->hasChanges() && !hasOnlyAppearance())
        change([&](rudu::Annot& annotation) { RuduExtensions::setTextStyle(annotation, {size, color}); });
    return previous;
}

DataAppearance::Ptr PdfRuduFreeText::buildAppearance(const Matrix2D& transformation)
{
    const auto [rotation, quad] = rotatedBox(transformation);
    if ((isSheared(quad) && !transformation.isIdentity()) || hasOnlyAppearance())
        return nullptr;
    const Point2D center = quad.bounds().center();
    const auto boxValues = values<Values>();
    const auto boxIn = [&](const Rectangle2D& whole) {
        return withoutMargins(whole, scaledMargins(boxValues->margins, transformation)).pad(-boxValues->borderWidth);
    };
    const auto draw = [&](const Rectangle2D& whole) {
        return DataAppearance::createText(contents(), fontSize(), foreground(), boxIn(whole), boxValues->pageRotation);
    };

    // The box is as high as the user made it, or higher if the text needs more space. The size of the page limits this,
    // because the outlines of a very long text would exhaust the memory.
    const Matrix2D toDisplay = Matrix2D::createRotation(Angle(boxValues->pageRotation));
    if (!_height)
        _height = heightFor({});
    const Rectangle2D displayedBox = quad.rotate(-rotation, center).bounds().transform(toDisplay).bounds();
    const auto boxWithHeight = [&](double height) {
        const Rectangle2D box(
            displayedBox.minX(), displayedBox.maxY() - height, displayedBox.maxX(), displayedBox.maxY());
        return box.transform(toDisplay.inverse()).bounds();
    };
    constexpr double tolerance = 0.5;
    const double height = *_height * scaleOfHeight(transformation);
    Rectangle2D whole = boxWithHeight(height);
    const Rectangle2D largest = boxWithHeight(std::max(height, page()->cropBounds().longestSide()));
    const Rectangle2D textArea = boxIn(whole).transform(toDisplay).bounds();
    const double accentHeight = DataAppearance::heightAboveText(contents(), fontSize(), textArea.width());
    const double missingHeight = accentHeight
        + heightOfText(*draw(largest), fontSize(), textArea.maxY() - accentHeight, toDisplay) - textArea.height();
    if (missingHeight > tolerance && boxValues->leader.empty()) // the leader of a callout would not match a higher box
        whole = boxWithHeight(height + missingHeight);

    const auto newAppearance = std::make_shared<DataAppearance>();
    newAppearance->setBounds(whole);
    newAppearance->setMatrix(Matrix2D::createRotation(rotation, center));
    const auto add = [&](const DataAppearance::Ptr& part) {
        for (const Path2D& path : part->paths())
            newAppearance->addElement(path);
    };
    if (!boxValues->leader.empty()) {
        const Matrix2D toUpright = transformation * Matrix2D::createRotation(-rotation, center);
        newAppearance->addElement(drawLeader(transformed(boxValues->leader, toUpright), boxValues->leaderEnd,
            boxValues->leaderWidth, boxValues->border));
    }
    if (boxValues->borderWidth > 0 || !boxValues->background.isTransparent())
        add(DataAppearance::createRectangle(boxIn(whole).pad(boxValues->borderWidth), boxValues->borderWidth,
            boxValues->border, boxValues->background));
    add(draw(whole));
    return newAppearance;
}

bool PdfRuduFreeText::hasOnlyAppearance()
{
    if (!_hadContents)
        _hadContents = !contents().isEmpty() || !appearance();
    return !*_hadContents && contents().isEmpty();
}

void PdfRuduFreeText::preserveAppearanceStyle()
{
    rudu::Annot annotation = ruduAnnotation();
    const auto frame = drawnFrameOf(annotation);
    const std::optional<TextStyle> text = drawnStyleOf(annotation) ? std::optional(style()) : std::nullopt;
    if (frame) {
        annotation.setColor(frame->fill);
        if (frame->stroke) {
            rudu::DefaultAppearance entry = entryStyleOf(annotation);
            entry.stroke = *frame->stroke;
            annotation.setDefaultAppearance(entry);
        } else {
            annotation.setBorderWidth(0);
        }
    }
    if (text)
        RuduExtensions::setTextStyle(annotation, *text);
}

// Returns the height of the box as displayed, after this transformation.
double PdfRuduFreeText::heightFor(const Matrix2D& transformation) const
{
    const auto [rotation, quad] = rotatedBox(transformation);
    const Matrix2D toDisplay = Matrix2D::createRotation(Angle(values<Values>()->pageRotation));
    return quad.rotate(-rotation, quad.bounds().center()).bounds().transform(toDisplay).bounds().height();
}

double PdfRuduFreeText::scaleOfHeight(const Matrix2D& transformation) const
{
    const double present = heightFor({});
    return present > 0 ? heightFor(transformation) / present : 1;
}

void PdfRuduFreeText::transformPoints(const Matrix2D& matrix)
{
    const auto boxValues = values<Values>();
    if (_height)
        *_height *= scaleOfHeight(matrix);
    if (!boxValues->leader.empty())
        rudu::Annot(ruduAnnotation()).setLeader(transformed(boxValues->leader, matrix));
    if (rudu::Obj entries = ruduObject(); entries.find("RD")) {
        const Margins margins = scaledMargins(boxValues->margins, matrix);
        entries.put("RD", std::vector<double>(margins.begin(), margins.end()));
    }
}

std::shared_ptr<AnnotationValues> PdfRuduNote::readValues() const
{
    auto values = std::make_shared<MarkupValues>();
    readInto(*values);
    return values;
}

Rectangle2D PdfRuduNote::readBounds() const
{
    return ruduAnnotation().displayedBounds(ruduPage()->rotation());
}

void PdfRuduNote::updateBounds(const Rectangle2D& bounds)
{
    rudu::Annot(ruduAnnotation()).setDisplayedBounds(bounds, ruduPage()->rotation());
    refreshAnnotationWrapper();
}
