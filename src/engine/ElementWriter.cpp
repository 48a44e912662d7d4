#include <engine/ElementWriter.h>

#include <engine/inner/ContentWriting.h>
#include <engine/inner/ImageAccess.h>
#include <engine/inner/TextFont.h>
#include <geometry/Arc2D.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <map>
#include <tuple>

namespace rudu {

namespace {

constexpr const char* blendModeNames[] = {"Normal", "Multiply", "Screen", "Difference", "Darken", "Lighten",
    "ColorDodge", "ColorBurn", "Exclusion", "HardLight", "Overlay", "SoftLight", "Luminosity", "Hue", "Saturation",
    "Color"};

// Number of decimals. Four are enough for coordinates on any printer, but matrices need more.
constexpr int coordinateDigits = 4;
constexpr int matrixDigits = 7;

// Writes content stream operators: operands first, then the name.
class Operators {
public:
    template <class... Numbers> void write(const char* name, Numbers... operands)
    {
        (appendNumber(operands, coordinateDigits), ...);
        _text.append(name).append('\n');
    }
    void write(const char* name, const Point2D& point) { write(name, point.x, point.y); }
    void write(const char* name, const Color& color) { write(name, color.red, color.green, color.blue); }
    void write(const char* name, const Matrix2D& m)
    {
        for (const double number : {m.m11, m.m12, m.m21, m.m22})
            appendNumber(number, matrixDigits);
        write(name, m.m31, m.m32);
    }
    void writeNamed(const QByteArray& resource, const char* name)
    {
        _text.append('/').append(resource).append(' ').append(name).append('\n');
    }
    void writeDashes(const std::vector<double>& dashes, double phase)
    {
        _text.append('[');
        for (const double dash : dashes)
            appendNumber(std::max(0.0, dash), coordinateDigits);
        _text.append("] ");
        write("d", phase);
    }
    void append(const QByteArray& text) { _text.append(text); }
    const QByteArray& text() const { return _text; }

private:
    void appendNumber(double number, int digits)
    {
        constexpr double limit = 1e9;
        number = std::isfinite(number) ? std::clamp(number, -limit, limit) : 0;
        std::array<char, 32> buffer;
        char* end =
            std::to_chars(buffer.data(), buffer.data() + buffer.size(), number, std::chars_format::fixed, digits).ptr;
        while (end[-1] == '0')
            --end;
        if (end[-1] == '.')
            --end;
        _text.append(buffer.data(), end - buffer.data()).append(' ');
    }

    QByteArray _text;
};

void writeSegment(Operators& operators, const Point2D& from, const PathSegment2D& segment)
{
    const auto curve = [&](const Point2D& control1, const Point2D& control2, const Point2D& end) {
        operators.write("c", control1.x, control1.y, control2.x, control2.y, end.x, end.y);
    };
    if (const auto* const line = std::get_if<LineSegment2D>(&segment))
        operators.write("l", line->point);
    else if (const auto* const bezier = std::get_if<BezierSegment2D>(&segment))
        curve(bezier->controlPoint1, bezier->controlPoint2, bezier->point);
    else if (const auto* const quadratic = std::get_if<QuadraticBezierSegment2D>(&segment))
        curve(from, quadratic->controlPoint, quadratic->point);
    else if (const auto* const arc = std::get_if<ArcSegment2D>(&segment)) {
        const Dimensions radius(std::abs(arc->radiusX), std::abs(arc->radiusY));
        const Arc2D whole(from, arc->point, radius, arc->angle, arc->isLarge, arc->direction);
        for (const Curve2D& piece : whole.toCurves())
            curve(piece.control1, piece.control2, piece.end);
    }
}

const char* paintOperator(bool isFilled, bool isStroked, FillRule2D rule)
{
    const bool isEvenOdd = rule == FillRule2D::EvenOdd;
    if (isFilled && isStroked)
        return isEvenOdd ? "B*" : "B";
    if (isFilled)
        return isEvenOdd ? "f*" : "f";
    return "S";
}

} // namespace

struct ElementWriter::Content {
    std::shared_ptr<PDFDoc> document;
    Obj resources;
    Operators operators;
    // Names of the graphics state resources, by opacities and blend mode.
    std::map<std::tuple<double, double, std::size_t>, QByteArray> transparencies;

    // Returns the resource name of the object, and adds it to the resources if necessary.
    QByteArray nameOf(const char* kind, const Obj& object)
    {
        Obj names = inner::dictAt(resources, kind);
        const std::vector<QByteArray> keys = names.keys();
        for (const QByteArray& key : keys)
            if (names.find(key.constData()) == object)
                return key;
        const QByteArray name = kind[0] + QByteArray::number(keys.size());
        names.put(name.constData(), object);
        return name;
    }

    void writeTransparency(const GraphicsState& state)
    {
        const auto mode = std::min(std::size_t(state.blendMode), std::size(blendModeNames) - 1);
        if (state.fillOpacity >= 1 && state.strokeOpacity >= 1 && mode == 0)
            return;
        const auto [known, isNew] = transparencies.try_emplace(
            {state.fillOpacity, state.strokeOpacity, mode}, "G" + QByteArray::number(transparencies.size()));
        if (isNew) {
            Obj entry = inner::dictAt(resources, "ExtGState").put(known->second.constData(), NewDict());
            entry.put("ca", std::clamp(state.fillOpacity, 0.0, 1.0));
            entry.put("CA", std::clamp(state.strokeOpacity, 0.0, 1.0));
            entry.put("BM", Name{blendModeNames[mode]});
        }
        operators.writeNamed(known->second, "gs");
    }

    void writeState(const GraphicsState& state, bool isFilled, bool isStroked)
    {
        constexpr int caps[] = {0, 2, 1, 0}; // flat, square, round; PDF has no triangle
        constexpr int joins[] = {0, 2, 1}; // miter, bevel, round
        writeTransparency(state);
        if (isStroked) {
            operators.write("RG", state.strokeColor);
            operators.write("w", std::max(0.0, state.lineWidth));
            operators.write("J", caps[std::size_t(state.lineCap)]);
            operators.write("j", joins[std::size_t(state.lineJoin)]);
            operators.write("M", std::max(1.0, state.miterLimit));
            if (!state.dashes.empty())
                operators.writeDashes(state.dashes, state.dashPhase);
        }
        if (isFilled)
            operators.write("rg", state.fillColor);
        if (!state.transform.isIdentity())
            operators.write("cm", state.transform);
    }

    void writeFigure(const PathFigure2D& figure)
    {
        operators.write("m", figure.startPoint);
        Point2D from = figure.startPoint;
        for (const PathSegment2D& segment : figure.segments) {
            writeSegment(operators, from, segment);
            from = segment.point();
        }
        if (figure.isClosed)
            operators.write("h");
    }

    void writePath(const Element& element)
    {
        const auto& figures = element.path.figures;
        const auto filled = std::size_t(element.isFilled ? std::ranges::count_if(figures, &PathFigure2D::isFilled) : 0);
        if (filled == 0 && !element.isStroked)
            return;
        writeState(element.state, filled > 0, element.isStroked);
        const bool isOneShape = filled == 0 || filled == figures.size();
        if (!isOneShape) { // only some figures are filled, as in a line with an open and a closed arrow head
            for (const PathFigure2D& figure : figures)
                if (figure.isFilled)
                    writeFigure(figure);
            operators.write(paintOperator(/*isFilled=*/true, /*isStroked=*/false, element.path.fillRule));
        }
        if (!isOneShape && !element.isStroked)
            return;
        std::ranges::for_each(figures, [&](const PathFigure2D& figure) { writeFigure(figure); });
        operators.write(paintOperator(isOneShape && filled > 0, element.isStroked, element.path.fillRule));
    }

    void writeImage(const Element& element)
    {
        writeState(element.state, /*isFilled=*/false, /*isStroked=*/false);
        operators.writeNamed(nameOf("XObject", inner::ImageAccess::objectIn(*document, element.image)), "Do");
    }

    void writeText(const Element& element)
    {
        const TextContent& text = element.text;
        // Invisible text has a color, too, because browsers use it when the text is edited.
        const bool isFilled = text.mode != TextMode::Stroke;
        const bool isStroked = text.mode == TextMode::Stroke || text.mode == TextMode::FillAndStroke;
        writeState(element.state, isFilled, isStroked);
        operators.write("BT");
        operators.write("Ts", text.rise);
        operators.write("Tr", int(text.mode));
        Point2D start;
        const bool isVisible = text.mode != TextMode::Invisible;
        for (const inner::EncodedLine& line : inner::encodeText(*document, text.text, text.fontFamily, isVisible)) {
            const double indent = -line.width * text.fontSize * inner::leftFraction(text.alignment);
            operators.write("Td", indent - start.x, start.y);
            start = {indent, -text.lineHeight};
            if (!line.text.isEmpty())
                operators.append("/Span << /ActualText <" + inner::toPdfText(line.text).toHex() + "> >> BDC\n");
            double rise = 0;
            for (const inner::TextRun& run : line.runs) {
                operators.append('/' + nameOf("Font", run.font) + ' ');
                operators.write("Tf", text.fontSize);
                if (run.offset.y != rise)
                    operators.write("Ts", text.rise + run.offset.y * text.fontSize);
                rise = run.offset.y;
                if (run.offset.x != 0)
                    operators.append('[' + QByteArray::number(-1000 * run.offset.x, 'f', 1) + "] TJ\n");
                operators.append('<' + run.codes.toHex() + "> Tj\n");
            }
            if (rise != 0)
                operators.write("Ts", text.rise);
            if (!line.text.isEmpty())
                operators.append("EMC\n");
        }
        operators.write("ET");
    }
};

ElementWriter::ElementWriter(PDFDoc& document) : _content(std::make_unique<Content>())
{
    _content->document = document.shared_from_this();
    _content->resources = document.createObject(NewDict());
}

ElementWriter::~ElementWriter() = default;

void ElementWriter::write(const Element& element)
{
    const inner::ReadLock lock(*_content->document);
    Operators& operators = _content->operators;
    operators.write("q");
    switch (element.type) {
    case Element::Type::Path:
        _content->writePath(element);
        break;
    case Element::Type::Image:
        _content->writeImage(element);
        break;
    case Element::Type::Text:
        _content->writeText(element);
        break;
    case Element::Type::Form:
        _content->writeState(element.state, /*isFilled=*/false, /*isStroked=*/false);
        operators.writeNamed(_content->nameOf("XObject", element.form), "Do");
        break;
    case Element::Type::Shading:
        break;
    }
    operators.write("Q");
}

Obj ElementWriter::finishForm(const Rectangle2D& bounds, const Matrix2D& matrix)
{
    const inner::ReadLock lock(*_content->document);
    Obj form = _content->document->createStream(_content->operators.text());
    form.put("BBox", bounds);
    form.put("Matrix", matrix);
    form.put("FormType", 1);
    form.put("Subtype", Name{"Form"});
    form.put("Type", Name{"XObject"});
    form.put("Resources", _content->resources);
    return form;
}

void ElementWriter::finishOn(const Page& page)
{
    const Obj form = finishForm(page.mediaBox());
    const QByteArray name = inner::addResource(page, "XObject", form);
    inner::addContent(page, '/' + name + " Do");
}

} // namespace rudu
