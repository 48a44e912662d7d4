#pragma once

#include <engine/Color.h>
#include <engine/Image.h>
#include <geometry/IVectorElement2D.h>

namespace rudu {

// How an element is painted. A new state is the one that every page and form begins with.
struct GraphicsState {
    // From the element's own space to that of the page or form.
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
    QString text; // lines end with "\n"
    QString fontFamily;
    double fontSize = 12;
    double lineHeight = 0;
    double rise = 0; // of the letters above their baseline
    CharacterAlignment alignment = CharacterAlignment::Left; // of each line, with regard to the origin
    TextMode mode = TextMode::Fill;
};

// One thing that a page or form paints.
struct Element {
    enum class Type { Path, Image, Text, Shading, Form }; // of a shading only the state is known

    Type type = Type::Path;
    GraphicsState state;

    PathGeometry2D path;
    bool isFilled = false;
    bool isStroked = false;

    Image image; // fills the square from (0, 0) to (1, 1) of the element's space
    TextContent text;
    Obj form; // painted as a whole; an `ElementReader` of its own looks inside
};

} // namespace rudu
