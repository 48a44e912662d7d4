#include <engine/Annot.h>

#include <engine/Field.h>
#include <engine/inner/Document.h>
#include <engine/inner/FieldText.h>
#include <engine/Outline.h>
#include <geometry/Polygon2D.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace rudu {

using inner::unsharedDictAt;

namespace {

// In the order of AnnotType.
constexpr std::array<const char*, int(AnnotType::Unknown)> typeNames = {"Text", "Link", "FreeText", "Line", "Square",
    "Circle", "Polygon", "PolyLine", "Highlight", "Underline", "Squiggly", "StrikeOut", "Stamp", "Caret", "Ink",
    "Popup", "FileAttachment", "Sound", "Movie", "Widget", "Screen", "PrinterMark", "TrapNet", "Watermark", "3D",
    "Redact", "Projection", "RichMedia"};

constexpr double maxBorderWidth = 1000;
constexpr int hiddenFlag = 1 << 1;

std::optional<Color> colorAt(const Obj& dictionary, const char* key)
{
    return Color::fromComponents(dictionary.find(key).asNumbers().value_or(std::vector<double>()));
}

std::vector<double> componentsOf(const std::optional<Color>& color)
{
    return color ? std::vector{color->red, color->green, color->blue} : std::vector<double>();
}

std::vector<Point2D> pointsOf(const Obj& array)
{
    const std::vector<double> numbers = array.asNumbers(Obj::allNumbers).value_or(std::vector<double>());
    std::vector<Point2D> points;
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 2)
        points.emplace_back(numbers[i], numbers[i + 1]);
    return points;
}

std::vector<double> numbersOf(const std::vector<Point2D>& points)
{
    std::vector<double> numbers;
    for (const Point2D& point : points)
        numbers.insert(numbers.end(), {point.x, point.y});
    return numbers;
}

} // namespace

const char* inner::nameOf(AnnotType type)
{
    return typeNames.at(std::size_t(type));
}

Annot PDFDoc::createAnnot(AnnotType type, const Rectangle2D& bounds)
{
    const inner::EditLock lock(*this);
    Annot annot(createObject(NewDict()));
    annot.obj().put("Type", Name{"Annot"});
    annot.obj().put("Subtype", Name{inner::nameOf(type)});
    annot.setBounds(bounds);
    // Some viewers only keep sticky notes upright if the NoRotate flag is set.
    annot.obj().put("F", inner::printFlag | (type == AnnotType::Text ? inner::noRotateFlag : 0));
    return annot;
}

AnnotType Annot::type() const
{
    const QByteArray name = _dictionary.find("Subtype").asName().value_or(QByteArray());
    return AnnotType(std::ranges::find(typeNames, name) - typeNames.begin());
}

bool Annot::isHidden() const
{
    constexpr int noViewFlag = 1 << 5;
    return _dictionary.find("F").asInt().value_or(0) & (hiddenFlag | noViewFlag);
}

bool Annot::isPrinted() const
{
    return (_dictionary.find("F").asInt().value_or(0) & (hiddenFlag | inner::printFlag)) == inner::printFlag;
}

bool Annot::isMarkup() const
{
    return inner::isMarkup(type());
}

bool inner::isAnnotation(fz_context* context, pdf_obj* object)
{
    return pdf_dict_get(context, object, PDF_NAME(Subtype)) && pdf_dict_get(context, object, PDF_NAME(Rect));
}

bool inner::isMarkup(AnnotType type)
{
    switch (type) {
    case AnnotType::Link:
    case AnnotType::Popup:
    case AnnotType::Movie:
    case AnnotType::Widget:
    case AnnotType::Screen:
    case AnnotType::PrinterMark:
    case AnnotType::TrapNet:
    case AnnotType::Watermark:
    case AnnotType::ThreeD:
    case AnnotType::RichMedia:
    case AnnotType::Unknown:
        return false;
    default:
        return true;
    }
}

Matrix2D Annot::noRotateTransform(PageRotation page) const
{
    const bool isUpright =
        type() == AnnotType::Text || (_dictionary.find("F").asInt().value_or(0) & inner::noRotateFlag);
    return isUpright ? Matrix2D::createRotation(-Angle(page), bounds().topLeft()) : Matrix2D();
}

Rectangle2D Annot::displayedBounds(PageRotation page) const
{
    return bounds().transform(noRotateTransform(page)).bounds();
}

void Annot::setDisplayedBounds(const Rectangle2D& bounds, PageRotation page)
{
    setBounds(bounds.transform(Matrix2D::createRotation(page, bounds.center())).bounds());
    keepDisplayedPosition(PageRotation::None, page);
}

void Annot::keepDisplayedPosition(PageRotation before, PageRotation now)
{
    if (before != now && type() == AnnotType::Text)
        setBounds(bounds() + (displayedBounds(before).center() - displayedBounds(now).center()));
}

Obj Annot::appearance() const
{
    const Obj normal = _dictionary.find("AP").find("N");
    if (normal.isStream())
        return normal;
    const Obj state = normal.find(_dictionary.find("AS").asName().value_or(QByteArray()).constData());
    return state.isStream() ? state : Obj();
}

void Annot::setAppearance(const Obj& form)
{
    const inner::EditLock lock(*_dictionary.document());
    // Replaces the whole /AP dictionary, because its rollover and down appearances would still show the old state.
    _dictionary.put("AP", NewDict()).put("N", form);
    _dictionary.erase("AS");
}

void Annot::addInvisibleText()
{
    const inner::EditLock lock(*_dictionary.document());
    const Obj invisibleText = inner::invisibleTextOf(*this);
    const Obj fonts = invisibleText.find("Resources").find("Font");
    Obj appearanceStream = appearance();
    Obj resources = appearanceStream.find("Resources");
    if (!fonts || !resources || resources.find("Font"))
        return;
    appearanceStream.setStreamData(invisibleText.streamData() + appearanceStream.streamData());
    resources.put("Font", fonts);
}

void Annot::removeAppearance()
{
    const inner::EditLock lock(*_dictionary.document());
    _dictionary.erase("AP");
    _dictionary.erase("AS");
}

void Annot::providePopup()
{
    // A popup refers to its annotation, which is impossible if the annotation is a direct object (number 0). The popup
    // would contain a copy of it, whose text becomes outdated.
    if (_dictionary.find("Popup") || _dictionary.number() == 0)
        return;
    const inner::EditLock lock(*_dictionary.document());
    const Rectangle2D annotBounds = bounds();
    const Rectangle2D popupBounds(
        annotBounds.maxX(), annotBounds.maxY() - 120, annotBounds.maxX() + 200, annotBounds.maxY());
    const Annot popup = _dictionary.document()->createAnnot(AnnotType::Popup, popupBounds);
    popup.obj().put("Parent", _dictionary);
    _dictionary.put("Popup", popup.obj());
}

void Annot::refreshNoteAppearance()
{
    if (type() != AnnotType::Text)
        return;
    const inner::EditLock lock(*_dictionary.document());
    DefaultAppearance style;
    style.fill = color().value_or(Color{1, 0.82, 0.25});
    style.stroke = {0.25, 0.25, 0.25};
    // A speech bubble with three lines of text.
    Obj form = _dictionary.document()->createStream("/Note gs " + style.colorContent()
        + "1 w 1 j 1 J 3 8 m 3 21 l 21 21 l 21 8 l 12 8 l 7 3 l 7 8 l h B "
          "6.5 17.5 m 17.5 17.5 l 6.5 14.5 m 17.5 14.5 l 6.5 11.5 m 13 11.5 l S");
    form.put("Type", Name{"XObject"});
    form.put("Subtype", Name{"Form"});
    form.put("BBox", Rectangle2D(0, 0, 24, 24));
    Obj state = form.put("Resources", NewDict()).put("ExtGState", NewDict()).put("Note", NewDict());
    state.put("CA", opacity());
    state.put("ca", opacity());
    setAppearance(form);
}

std::optional<Color> Annot::color() const
{
    return colorAt(_dictionary, "C");
}

void Annot::setColor(std::optional<Color> color)
{
    _dictionary.put("C", componentsOf(color));
}

std::optional<Color> Annot::interiorColor() const
{
    return colorAt(_dictionary, "IC");
}

void Annot::setInteriorColor(std::optional<Color> color)
{
    _dictionary.put("IC", componentsOf(color));
}

double Annot::opacity() const
{
    return std::clamp(_dictionary.find("CA").asNumber().value_or(1), 0.0, 100.0);
}

double Annot::borderWidth() const
{
    const auto width = _dictionary.find("BS").find("W").asNumber();
    return std::clamp(width ? *width : _dictionary.find("Border").at(2).asNumber().value_or(1), 0.0, maxBorderWidth);
}

void Annot::setBorderWidth(double width)
{
    const inner::EditLock lock(*_dictionary.document());
    Obj style = unsharedDictAt(_dictionary, "BS");
    style.put("W", width);
    if (!style.find("S"))
        style.put("S", Name{"S"});
}

std::vector<double> Annot::borderDashes() const
{
    const Obj style = _dictionary.find("BS");
    if (!style)
        return _dictionary.find("Border").at(3).asNumbers().value_or(std::vector<double>());
    return style.find("S").asName() == QByteArray("D") ? style.find("D").asNumbers().value_or(std::vector{3.0})
                                                       : std::vector<double>();
}

double Annot::borderEffectIntensity() const
{
    return std::clamp(_dictionary.find("BE").find("I").asNumber().value_or(0), 0.0, maxBorderWidth);
}

void Annot::setBorderEffectIntensity(double intensity)
{
    const inner::EditLock lock(*_dictionary.document());
    unsharedDictAt(_dictionary, "BE").put("I", intensity);
}

bool Annot::isCloudy() const
{
    return _dictionary.find("BE").find("S").asName() == QByteArray("C");
}

void Annot::setCloudy(bool isCloudy)
{
    const inner::EditLock lock(*_dictionary.document());
    unsharedDictAt(_dictionary, "BE").put("S", Name{isCloudy ? "C" : "S"});
}

std::vector<TextQuad2D> Annot::quads() const
{
    const std::vector<Point2D> points = pointsOf(_dictionary.find("QuadPoints"));
    std::vector<TextQuad2D> quads;
    for (std::size_t i = 0; i + 3 < points.size(); i += 4)
        quads.push_back({points[i], points[i + 1], points[i + 2], points[i + 3]});
    return quads;
}

void Annot::setQuads(const std::vector<TextQuad2D>& quads)
{
    std::vector<Point2D> points;
    for (const TextQuad2D& quad : quads)
        points.insert(points.end(), {quad.point1, quad.point2, quad.point3, quad.point4});
    _dictionary.put("QuadPoints", numbersOf(points));
}

Line2D Annot::line() const
{
    const std::vector<Point2D> points = pointsOf(_dictionary.find("L"));
    return points.size() < 2 ? Line2D() : Line2D(points[0], points[1]);
}

void Annot::setLine(const Line2D& line)
{
    _dictionary.put("L", numbersOf({line.point1, line.point2}));
}

void Annot::setEndings(const QByteArray& start, const QByteArray& end)
{
    const inner::EditLock lock(*_dictionary.document());
    Obj endings = _dictionary.put("LE", NewArray());
    endings.append(Name{start});
    endings.append(Name{end});
}

std::vector<Point2D> Annot::vertices() const
{
    return pointsOf(_dictionary.find("Vertices"));
}

void Annot::setVertices(const std::vector<Point2D>& vertices)
{
    _dictionary.put("Vertices", numbersOf(vertices));
}

std::vector<Point2D> Annot::leader() const
{
    const std::vector<Point2D> points = pointsOf(_dictionary.find("CL"));
    return points.size() < 2 ? std::vector<Point2D>() : points;
}

void Annot::setLeader(const std::vector<Point2D>& points)
{
    _dictionary.put("CL", numbersOf(points));
}

std::vector<std::vector<Point2D>> Annot::inkStrokes() const
{
    std::vector<std::vector<Point2D>> strokes;
    const Obj list = _dictionary.find("InkList");
    for (int i = 0, count = list.size(); i < count; ++i)
        strokes.push_back(pointsOf(list.at(i)));
    return strokes;
}

void Annot::setInkStrokes(const std::vector<std::vector<Point2D>>& strokes)
{
    const inner::EditLock lock(*_dictionary.document());
    Obj list = _dictionary.put("InkList", NewArray());
    for (const std::vector<Point2D>& stroke : strokes)
        list.append(numbersOf(stroke));
}

std::optional<DefaultAppearance> Annot::defaultAppearance() const
{
    Obj content = inner::inheritedValue(_dictionary, "DA");
    if (!content && _dictionary)
        content = _dictionary.document()->catalog().find("AcroForm").find("DA");
    const auto bytes = content.asBytes();
    return bytes ? std::optional(DefaultAppearance::parse(*bytes)) : std::nullopt;
}

void Annot::setDefaultAppearance(const DefaultAppearance& appearance)
{
    _dictionary.put("DA", appearance.toContent());
}

Action Annot::action() const
{
    const Obj action = _dictionary.find("A");
    return Action(action ? action : _dictionary.find("Dest"));
}

Field Annot::field() const
{
    return Field(_dictionary);
}

} // namespace rudu
