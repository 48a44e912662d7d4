#pragma once

#include <document/DataPageElementBase.h>
#include <document/IPdfAnnotation.h>

class DataImage : public virtual IPdfImage {
public:
    DataImage(QByteArray stream, Proportion opacity) : _stream(std::move(stream)), _opacity(opacity) { }

    PdfObjectType objectType() const final { return PdfObjectType::Image; }
    PdfObjectState objectState() const final { return PdfObjectState::New; }
    Dimensions size() const final { return {}; } // the encoded image tells
    Proportion opacity() const final { return _opacity; }
    QByteArray stream() const final { return _stream; }

private:
    QByteArray _stream;
    Proportion _opacity;
};

// What an annotation looks like, and the one place that decides it: the tools preview this drawing, the file holds it,
// other readers show it.
class DataAppearance : public DataPageElementBase, public virtual IPdfAppearance {
public:
    using Ptr = std::shared_ptr<DataAppearance>;

    // Of every measurement label.
    static QString defaultFontFamily() { return QStringLiteral("Helvetica, Arial, Sans-Serif"); }

    DataAppearance() = default;
    // With `populateElements` the copy stands for the whole drawing, otherwise for its box and matrix only.
    explicit DataAppearance(std::shared_ptr<const IPdfAppearance> source, bool populateElements = false);
    DataAppearance(const Rectangle2D& bounds, IVectorElement2D element);
    DataAppearance(const Rectangle2D& bounds, std::vector<IVectorElement2D> elements);
    DataAppearance(const Rectangle2D& bounds, QByteArray image, Proportion opacity);

    PdfObjectType objectType() const final { return PdfObjectType::Appearance; }
    std::shared_ptr<IPdfAnnotation> annotation() const final { return nullptr; }
    Matrix2D matrix() const final { return _matrix; }
    quint32 pathCount() const final { return static_cast<quint32>(_paths.size()); }
    quint32 imageCount() const final { return static_cast<quint32>(_images.size()); }
    std::vector<Path2D> paths() const final { return _paths; }
    std::vector<std::shared_ptr<const IPdfImage>> images() const final { return _images; }
    std::vector<Text2D> text() const final { return _text; }
    std::optional<Matrix2D> computeAppearanceSpaceToAnnotSpaceTransform() const final { return std::nullopt; }

    const std::shared_ptr<const IPdfAppearance>& associatedAppearance() const { return _associatedAppearance; }
    // The live appearance that this one repeats whole. It may hold what no path, image or text here can say, so whoever
    // writes this record copies that drawing as long as its document is there. Null for any other appearance.
    const std::shared_ptr<const IPdfAppearance>& wholeSource() const { return _wholeSource; }
    bool isEmpty() const { return _paths.empty() && _images.empty() && _text.empty() && !_wholeSource; }

    void setMatrix(const Matrix2D& matrix) { _matrix = matrix; }
    void addElement(IVectorElement2D element);
    void setBlendMode(BlendMode2D mode); // of all paths

    static Ptr createRectangle(
        const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    static Ptr createEllipse(
        const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    static Ptr createPolygon(
        const Polygon2D& shape, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    static Ptr createCloud(
        const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    // Along the sides of the shape, as other programs draw them.
    static Ptr createCloud(
        const Polygon2D& shape, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    // With the area written inside, upright on a page that is turned by `rotation`.
    static Ptr createRectangleArea(const Rectangle2D& bounds, Angle rotation, UFloat strokeThickness,
        ColorComponents strokeColor, ColorComponents fillColor, const IPdfMeasure& measure);
    static Ptr createPolygonArea(const Polygon2D& shape, Angle rotation, UFloat strokeThickness,
        ColorComponents strokeColor, ColorComponents fillColor, const IPdfMeasure& measure);
    static Ptr createText(const QString& text, UFloat fontSize, ColorComponents foreground, const Rectangle2D& bounds,
        PageRotation rotation);
    // Where marks of the first line reach higher than usual, as in "Ế", the text begins that much lower.
    static double heightAboveText(const QString& text, UFloat fontSize, double width);
    // Null without regions.
    static Ptr createTextHighlight(const std::vector<TextQuad2D>& regions, ColorComponents color);
    static Ptr createTextUnderline(
        const std::vector<TextQuad2D>& regions, ColorComponents color, UFloat strokeThickness);
    static Ptr createTextStrikeout(
        const std::vector<TextQuad2D>& regions, ColorComponents color, UFloat strokeThickness);
    static Ptr createTextSquiggly(
        const std::vector<TextQuad2D>& regions, ColorComponents color, UFloat strokeThickness);
    static Path2D createInk(
        PathGeometry2D geometry, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    static Path2D createInk(const IPdfPath& path);
    static UFloat computeOptimalFontSize(UFloat strokeThickness);

    // The appearance of an annotation with these values. The forms with a quad draw a shape that is turned by
    // `rotation` and covers the quad.
    static Ptr from(const IPdfRectangle& rectangle);
    static Ptr from(const IPdfRectangle& rectangle, Angle rotation, const Polygon2D& quad);
    static Ptr from(const IPdfEllipse& ellipse);
    static Ptr from(const IPdfEllipse& ellipse, Angle rotation, const Polygon2D& quad);
    static Ptr from(const IPdfPolygon& polygon);
    static Ptr from(const IPdfPolygon& polygon, const Matrix2D& matrix);
    static Ptr from(const IPdfFreeText& freeText);
    static Ptr from(const IPdfFreeText& freeText, Angle rotation, const Polygon2D& quad);
    static Ptr from(const IPdfLine& line);
    static Ptr from(const IPdfPath& path);
    static Ptr from(const IPdfTextHighlight& highlight);
    static Ptr from(const IPdfTextUnderline& underline);
    static Ptr from(const IPdfTextStrikeout& strikeout);
    static Ptr from(const IPdfTextSquiggly& squiggly);

private:
    void populateElements(const IPdfAppearance& source);

    Matrix2D _matrix;
    std::shared_ptr<const IPdfAppearance> _associatedAppearance;
    std::shared_ptr<const IPdfAppearance> _wholeSource;
    std::vector<Path2D> _paths;
    std::vector<std::shared_ptr<const IPdfImage>> _images;
    std::vector<Text2D> _text;
};
