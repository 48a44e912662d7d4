#pragma once

#include <engine/Color.h>
#include <engine/Image.h>
#include <geometry/IVectorElement2D.h>

namespace rudu {

// Graphics state of an element. The defaults are those at the start of a content stream.
struct GraphicsState {
    // Maps element coordinates to those of the page or form.
    Matrix2D transform;
    Color fillColor;
    double fillOpacity = 1;
    Color strokeColor;
    double strokeOpacity = 1;
    double lineWidth = 1;
    CapStyle lineCap = CapStyle::Flat;
    LineJoin lineJoin = LineJoin::Miter;
    double miterLimit = 10;
    std::vector<double> dashes;
    double dashPhase = 0;
    BlendMode2D blendMode = BlendMode2D::Normal;
};

enum class TextMode { Fill, Stroke, FillAndStroke, Invisible };

// Lines of text, one below the other. The first baseline starts at the element's origin.
struct TextContent {
    QString text; // lines are separated by "\n"
    QString fontFamily;
    double fontSize = 12;
    double lineHeight = 0;
    double rise = 0; // distance of the glyphs above the baseline
    CharacterAlignment alignment = CharacterAlignment::Left; // alignment of each line at the element's origin
    TextMode mode = TextMode::Fill;
};

// An object that a page or form XObject paints.
struct Element {
    enum class Type { Path, Image, Text, Shading, Form }; // for a shading, only `state` is set

    Type type = Type::Path;
    GraphicsState state;

    PathGeometry2D path;
    bool isFilled = false;
    bool isStroked = false;

    Image image; // fills the unit square in element coordinates
    TextContent text;
    Obj form; // a form XObject; read its elements with another `ElementReader`
};

} // namespace rudu
