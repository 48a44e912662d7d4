#include <engine/ElementReader.h>

#include <engine/inner/Document.h>
#include <engine/inner/ImageAccess.h>
#include <engine/inner/PrintColors.h>

namespace rudu {

using inner::call;

namespace {

using ProcessorPtr = std::unique_ptr<pdf_processor, inner::Drop<pdf_drop_processor>>;

constexpr std::size_t maxOpenStates = 1000;

BlendMode2D blendModeOf(const char* name)
{
    constexpr BlendMode2D modes[] = {BlendMode2D::Normal, BlendMode2D::Multiply, BlendMode2D::Screen,
        BlendMode2D::Overlay, BlendMode2D::Darken, BlendMode2D::Lighten, BlendMode2D::ColorDodge,
        BlendMode2D::ColorBurn, BlendMode2D::HardLight, BlendMode2D::SoftLight, BlendMode2D::Difference,
        BlendMode2D::Exclusion, BlendMode2D::Hue, BlendMode2D::Saturation, BlendMode2D::Color, BlendMode2D::Luminosity};
    const int mode = fz_lookup_blendmode(name);
    return mode >= 0 && mode < int(std::size(modes)) ? modes[mode] : BlendMode2D::Normal;
}

// Converts the operators of a content stream to elements.
class Collector {
public:
    Collector(std::vector<Element>& elements, Obj resources)
        : _elements(elements), _resources(std::move(resources)), _states(1)
    {
    }

    fz_cookie* cookie() { return &_cookie; }
    int cost() const { return _cost; }

    GraphicsState& state() { return _states.back().graphics; }
    void save()
    {
        if (_states.size() < maxOpenStates)
            _states.push_back(_states.back());
    }
    void restore()
    {
        if (_states.size() > 1)
            _states.pop_back();
    }
    void transform(const Matrix2D& matrix) { state().transform = matrix * state().transform; }

    void setColorspace(bool isStroke, fz_colorspace* space)
    {
        auto& own = isStroke ? _states.back().strokeSpace : _states.back().fillSpace;
        own = std::shared_ptr<fz_colorspace>(
            fz_keep_colorspace(inner::context(), space), inner::Drop<fz_drop_colorspace>());
        setColor(isStroke, {});
    }
    void setColor(bool isStroke, const Color& color) { (isStroke ? state().strokeColor : state().fillColor) = color; }
    void setColor(fz_context* context, bool isStroke, const float* components)
    {
        fz_colorspace* const space = (isStroke ? _states.back().strokeSpace : _states.back().fillSpace).get();
        if (space)
            setColor(isStroke, toRgb(context, space, components));
    }
    static Color toRgb(fz_context* context, fz_colorspace* space, const float* components)
    {
        float rgb[3] = {};
        inner::toRgb(context, space, components, rgb);
        return {double(rgb[0]), double(rgb[1]), double(rgb[2])};
    }

    void moveTo(const Point2D& point)
    {
        count(1);
        _path.figures.emplace_back(point);
    }
    PathFigure2D& figure()
    {
        count(1);
        if (_path.figures.empty())
            moveTo({});
        // After a subpath is closed, the current point is its start point.
        if (_path.figures.back().isClosed)
            moveTo(Point2D(_path.figures.back().startPoint));
        return _path.figures.back();
    }
    void close()
    {
        if (!_path.figures.empty())
            _path.figures.back().isClosed = true;
    }
    void rectangle(double x, double y, double width, double height)
    {
        moveTo({x, y});
        figure().appendLine(x + width, y);
        figure().appendLine(x + width, y + height);
        figure().appendLine(x, y + height);
        close();
    }
    void paintPath(bool isFilled, bool isStroked, FillRule2D rule)
    {
        Element element = newElement(Element::Type::Path);
        element.path = std::move(_path);
        element.path.fillRule = rule;
        for (PathFigure2D& figure : element.path.figures)
            figure.isFilled = isFilled;
        element.isFilled = isFilled;
        element.isStroked = isStroked;
        _elements.push_back(std::move(element));
        dropPath();
    }
    void dropPath() { _path = {}; }

    void addImage(fz_image* image, const char* name)
    {
        Element element = newElement(Element::Type::Image);
        element.image = inner::ImageAccess::make(image, name ? _resources.find("XObject").find(name) : Obj());
        _elements.push_back(std::move(element));
    }
    void addForm(const char* name)
    {
        Element element = newElement(Element::Type::Form);
        element.form = _resources.find("XObject").find(name);
        _elements.push_back(std::move(element));
    }
    void addShading() { _elements.push_back(newElement(Element::Type::Shading)); }

    // A text object (BT to ET) becomes one element, positioned at its first characters.
    void beginText()
    {
        _line = {};
        _text = newElement(Element::Type::Text);
        _text.text = _states.back().text;
        _hasText = false;
    }
    void setTextMatrix(const Matrix2D& matrix)
    {
        if (_hasText && matrix.m32 != _line.m32)
            _text.text.text += QChar('\n');
        _line = matrix;
    }
    void moveLine(double x, double y) { setTextMatrix(Matrix2D::createTranslation({x, y}) * _line); }
    void nextLine() { moveLine(0, -textState().lineHeight); }
    TextContent& textState() { return _states.back().text; }
    void setFont(pdf_font_desc* font, double size)
    {
        _font.reset(pdf_keep_font(inner::context(), font));
        textState().fontFamily = QString::fromUtf8(fz_font_name(inner::context(), font->font));
        textState().fontSize = size;
    }
    void addText(const char* codes, std::size_t length)
    {
        if (!_font)
            return;
        constexpr int charactersPerPoint = 8;
        count(1 + int(length) / charactersPerPoint);
        if (!_hasText) {
            _text.state = state();
            _text.state.transform = _line * state().transform;
            _text.text = textState();
            _hasText = true;
        }
        // pdf_decode_cmap does not modify the text, but its parameter is not const.
        auto* code = reinterpret_cast<unsigned char*>(const_cast<char*>(codes));
        unsigned char* const end = code + length;
        while (code < end) {
            unsigned int point = 0;
            code += std::max(1, pdf_decode_cmap(_font->encoding, code, end, &point));
            _text.text.text += decodeCharacter(point);
        }
    }
    void endText()
    {
        if (_hasText)
            _elements.push_back(std::move(_text));
        _text = {};
    }

private:
    struct State {
        GraphicsState graphics;
        TextContent text;
        std::shared_ptr<fz_colorspace> fillSpace;
        std::shared_ptr<fz_colorspace> strokeSpace;
    };

    // Limits the memory for a drawing, because a few kilobytes of compressed content can contain ten million lines.
    void count(int points)
    {
        constexpr int maxPoints = 5'000'000;
        _cost += points;
        _cookie.abort = _cost > maxPoints;
    }

    Element newElement(Element::Type type)
    {
        constexpr int elementCost = 10; // an element takes as much memory as this number of path points
        count(elementCost);
        Element element;
        element.type = type;
        element.state = state();
        return element;
    }

    QString decodeCharacter(unsigned int code) const
    {
        int codePoints[PDF_MRANGE_CAP] = {};
        int count = _font->to_unicode ? pdf_lookup_cmap_full(_font->to_unicode, code, codePoints) : 0;
        if (count < 1) {
            const int index = pdf_lookup_cmap(_font->encoding, code);
            if (index < 0 || std::size_t(index) >= _font->cid_to_ucs_len)
                return QChar(QChar::ReplacementCharacter);
            codePoints[0] = _font->cid_to_ucs[index];
            count = 1;
        }
        QString text;
        for (int i = 0; i < count; ++i)
            text += QString::fromUcs4(reinterpret_cast<const char32_t*>(codePoints + i), 1);
        return text;
    }

    std::vector<Element>& _elements;
    Obj _resources;
    std::vector<State> _states;
    PathGeometry2D _path;

    std::unique_ptr<pdf_font_desc, inner::Drop<pdf_drop_font>> _font;
    Matrix2D _line;
    fz_cookie _cookie = {};
    int _cost = 0;
    Element _text;
    bool _hasText = false;
};

struct Processor {
    pdf_processor base;
    Collector* collector;
};

Collector& in(pdf_processor* processor)
{
    return *reinterpret_cast<Processor*>(processor)->collector;
}

using C = fz_context*;
using P = pdf_processor*;

void handleState(pdf_processor& p)
{
    p.op_q = [](C, P p) { in(p).save(); };
    p.op_Q = [](C, P p) { in(p).restore(); };
    p.op_cm = [](C, P p, float a, float b, float c, float d, float e, float f) { in(p).transform({a, b, c, d, e, f}); };
    p.op_w = [](C, P p, float width) { in(p).state().lineWidth = width; };
    p.op_J = [](C, P p, int cap) {
        constexpr CapStyle caps[] = {CapStyle::Flat, CapStyle::Round, CapStyle::Square};
        in(p).state().lineCap = caps[cap >= 0 && cap < 3 ? cap : 0];
    };
    p.op_j = [](C, P p, int join) {
        constexpr LineJoin joins[] = {LineJoin::Miter, LineJoin::Round, LineJoin::Bevel};
        in(p).state().lineJoin = joins[join >= 0 && join < 3 ? join : 0];
    };
    p.op_M = [](C, P p, float limit) { in(p).state().miterLimit = std::max(1.0F, limit); };
    p.op_d = [](C context, P p, pdf_obj* array, float phase) {
        constexpr int maxDashes = 32; // limits the memory for malicious files, because each element stores its dashes
        in(p).state().dashPhase = phase;
        in(p).state().dashes.clear();
        for (int i = 0, count = std::min(pdf_array_len(context, array), maxDashes); i < count; ++i)
            in(p).state().dashes.push_back(double(pdf_array_get_real(context, array, i)));
    };
    p.op_gs_BM = [](C, P p, const char* name) { in(p).state().blendMode = blendModeOf(name); };
    p.op_gs_ca = [](C, P p, float opacity) { in(p).state().fillOpacity = std::clamp(opacity, 0.0F, 1.0F); };
    p.op_gs_CA = [](C, P p, float opacity) { in(p).state().strokeOpacity = std::clamp(opacity, 0.0F, 1.0F); };
}

template <bool isStroke> void handleColors(pdf_processor& p)
{
    const auto device = [](C context, P p, fz_colorspace* space, std::initializer_list<float> components) {
        in(p).setColorspace(isStroke, space);
        in(p).setColor(context, isStroke, components.begin());
    };
    static constexpr auto set = device;
    (isStroke ? p.op_CS : p.op_cs) = [](C, P p, const char*, fz_colorspace* space) {
        in(p).setColorspace(isStroke, space);
    };
    (isStroke ? p.op_SC_color : p.op_sc_color) = [](C c, P p, int, float* components) {
        in(p).setColor(c, isStroke, components);
    };
    (isStroke ? p.op_G : p.op_g) = [](C c, P p, float g) { set(c, p, fz_device_gray(c), {g}); };
    (isStroke ? p.op_RG : p.op_rg) = [](C c, P p, float r, float g, float b) {
        set(c, p, fz_device_rgb(c), {r, g, b});
    };
    (isStroke ? p.op_K : p.op_k) = [](C c, P p, float cyan, float m, float y, float k) {
        set(c, p, fz_device_cmyk(c), {cyan, m, y, k});
    };
}

template <bool isFilled, bool isStroked, FillRule2D rule, bool closes = false> void paint(C, P p)
{
    if (closes)
        in(p).close();
    in(p).paintPath(isFilled, isStroked, rule);
}

void handlePaths(pdf_processor& p)
{
    p.op_m = [](C, P p, float x, float y) { in(p).moveTo({x, y}); };
    p.op_l = [](C, P p, float x, float y) { in(p).figure().appendLine(x, y); };
    p.op_c = [](C, P p, float x1, float y1, float x2, float y2, float x3, float y3) {
        in(p).figure().appendBezier({x3, y3}, {x1, y1}, {x2, y2});
    };
    p.op_v = [](C, P p, float x2, float y2, float x3, float y3) {
        PathFigure2D& figure = in(p).figure();
        figure.appendBezier({x3, y3}, Point2D(figure.endPoint()), {x2, y2});
    };
    p.op_y = [](C, P p, float x1, float y1, float x3, float y3) {
        in(p).figure().appendBezier({x3, y3}, {x1, y1}, {x3, y3});
    };
    p.op_h = [](C, P p) { in(p).close(); };
    p.op_re = [](C, P p, float x, float y, float width, float height) { in(p).rectangle(x, y, width, height); };

    using enum FillRule2D;
    p.op_S = paint<false, true, Nonzero>;
    p.op_s = paint<false, true, Nonzero, true>;
    p.op_F = p.op_f = paint<true, false, Nonzero>;
    p.op_fstar = paint<true, false, EvenOdd>;
    p.op_B = paint<true, true, Nonzero>;
    p.op_Bstar = paint<true, true, EvenOdd>;
    p.op_b = paint<true, true, Nonzero, true>;
    p.op_bstar = paint<true, true, EvenOdd, true>;
    p.op_n = [](C, P p) { in(p).dropPath(); };
}

void handleText(pdf_processor& p)
{
    p.op_BT = [](C, P p) { in(p).beginText(); };
    p.op_ET = [](C, P p) { in(p).endText(); };
    p.op_TL = [](C, P p, float leading) { in(p).textState().lineHeight = leading; };
    p.op_Ts = [](C, P p, float rise) { in(p).textState().rise = rise; };
    p.op_Tr = [](C, P p, int mode) { in(p).textState().mode = TextMode(mode & 3); };
    p.op_Tf = [](C, P p, const char*, pdf_font_desc* font, float size) { in(p).setFont(font, size); };
    p.op_Td = [](C, P p, float x, float y) { in(p).moveLine(x, y); };
    p.op_TD = [](C, P p, float x, float y) {
        in(p).textState().lineHeight = -y;
        in(p).moveLine(x, y);
    };
    p.op_Tm = [](C, P p, float a, float b, float c, float d, float e, float f) {
        in(p).setTextMatrix({a, b, c, d, e, f});
    };
    p.op_Tstar = [](C, P p) { in(p).nextLine(); };
    p.op_Tj = [](C, P p, char* codes, std::size_t length) { in(p).addText(codes, length); };
    p.op_squote = [](C, P p, char* codes, std::size_t length) {
        in(p).nextLine();
        in(p).addText(codes, length);
    };
    p.op_dquote = [](C context, P p, float, float, char* codes, std::size_t length) {
        p->op_squote(context, p, codes, length);
    };
    p.op_TJ = [](C context, P p, pdf_obj* pieces) {
        for (int i = 0, count = pdf_array_len(context, pieces); i < count; ++i) {
            std::size_t length = 0;
            const char* const codes = pdf_to_string(context, pdf_array_get(context, pieces, i), &length);
            in(p).addText(codes, length);
        }
    };
}

void handleObjects(pdf_processor& p)
{
    p.op_Do_image = [](C, P p, const char* name, fz_image* image) { in(p).addImage(image, name); };
    p.op_BI = [](C, P p, fz_image* image, const char*) { in(p).addImage(image, nullptr); };
    p.op_Do_form = [](C, P p, const char* name, auto...) { in(p).addForm(name); };
    p.op_sh = [](C, P p, const char*, fz_shade*) { in(p).addShading(); };
}

// Parses `content`, a stream or an array of streams. Returns an error message, which is empty on success.
QString collect(const Obj& content, const Obj& resources, std::vector<Element>& elements)
{
    if (!content)
        return {};
    const PDFDoc& document = *content.document();
    const inner::ReadLock lock(document);
    constexpr qsizetype parsingCost = 100; // minimum cost of a stream, even if it is empty; see ReadingLimit
    if (inner::consumeReadingLimit(document, parsingCost) == 0)
        return {};
    Collector collector(elements, resources);
    const ProcessorPtr processor(call([](fz_context* context) {
        return static_cast<pdf_processor*>(pdf_new_processor(context, int(sizeof(Processor))));
    }));
    reinterpret_cast<Processor*>(processor.get())->collector = &collector;
    handleState(*processor);
    handleColors<false>(*processor);
    handleColors<true>(*processor);
    handlePaths(*processor);
    handleText(*processor);
    handleObjects(*processor);
    completeProcessor(*processor);
    inner::readLayers(inner::Access::pdf(document));
    try {
        inner::read(document, [&](fz_context* context, pdf_document* pdf) {
            pdf_process_contents(
                context, processor.get(), pdf, inner::raw(resources), inner::raw(content), collector.cookie(), nullptr);
            pdf_close_processor(context, processor.get());
        });
    } catch (const EngineError& error) {
        return error.message();
    }
    // If part of the file could not be read, incomplete elements must not be returned, because a caller might save
    // them.
    if (collector.cookie()->incomplete > 0)
        throw StorageError(QString::fromUtf8(inner::Source::readErrorMessage));
    inner::consumeReadingLimit(document, collector.cost());
    return collector.cookie()->abort ? QStringLiteral("The drawing is too large.") : QString();
}

} // namespace

ElementReader::ElementReader(const Obj& form)
    : _failure(form.isStream() ? collect(form, form.find("Resources"), _elements)
                               : QStringLiteral("Only a form object has elements."))
{
}

ElementReader::ElementReader(const Page& page)
    : _failure(collect(page.obj().find("Contents"), inner::inheritedValue(page.obj(), "Resources"), _elements))
{
}

} // namespace rudu
