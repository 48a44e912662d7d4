#pragma once

#include <document/DataPageElementBase.h>
#include <document/IPdfAnnotation.h>

class DataImage : public virtual IPdfImage {
public:
    DataImage(QByteArray stream, Proportion opacity) : _stream(std::move(stream)), _opacity(opacity) { }

    PdfObjectType objectType() const final { return PdfObjectType::Image; }
    PdfObjectState objectState() const final { return PdfObjectState::New; }
    Dimensions size() const final { return {}; } // unknown, because the encoded image is not parsed
    Proportion opacity() const final { return _opacity; }
    QByteArray stream() const final { return _stream; }

private:
    QByteArray _stream;
    Proportion _opacity;
};

// The appearance of an annotation. The `create…` functions draw it for the previews of the tools as well as for the
// file, so that both look the same.
class DataAppearance : public DataPageElementBase, public virtual IPdfAppearance {
public:
    using Ptr = std::shared_ptr<DataAppearance>;

    // Font of all measurement labels.
    static QString defaultFontFamily() { return QStringLiteral("Helvetica, Arial, Sans-Serif"); }

    DataAppearance() = default;
    // Copies the bounding box and the matrix. `populateElements` also copies the content.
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
    // The appearance in a document whose content this record duplicates unchanged, or null. When the record is written,
    // that appearance stream is copied, because it may contain graphics that cannot be represented as paths, images and
    // texts.
    const std::shared_ptr<const IPdfAppearance>& duplicatedAppearance() const { return _duplicatedAppearance; }
    bool isEmpty() const { return _paths.empty() && _images.empty() && _text.empty() && !_duplicatedAppearance; }

    void setMatrix(const Matrix2D& matrix) { _matrix = matrix; }
    void addElement(IVectorElement2D element);
    void setBlendMode(BlendMode2D mode); // applies to all paths

    static Ptr createRectangle(
        const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    static Ptr createEllipse(
        const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    static Ptr createPolygon(
        const Polygon2D& shape, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    static Ptr createCloud(
        const Rectangle2D& bounds, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    // The bumps are centered on the edges of the shape, as in other software.
    static Ptr createCloud(
        const Polygon2D& shape, UFloat strokeThickness, ColorComponents strokeColor, ColorComponents fillColor);
    // These two also draw a label with the area of the shape. The label is rotated by `-rotation`, so that it is
    // upright on a rotated page.
    static Ptr createRectangleArea(const Rectangle2D& bounds, Angle rotation, UFloat strokeThickness,
        ColorComponents strokeColor, ColorComponents fillColor, const IPdfMeasure& measure);
    static Ptr createPolygonArea(const Polygon2D& shape, Angle rotation, UFloat strokeThickness,
        ColorComponents strokeColor, ColorComponents fillColor, const IPdfMeasure& measure);
    static Ptr createText(const QString& text, UFloat fontSize, ColorComponents foreground, const Rectangle2D& bounds,
        PageRotation rotation);
    // Returns how far the accents of the first line, as in "Ế", extend above it. `createText` moves the text down by
    // this distance.
    static double heightAboveText(const QString& text, UFloat fontSize, double width);
    // The functions for text markup return null if there are no regions.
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

    // Return an appearance that is generated from the properties of the annotation. The overloads with `quad` draw the
    // shape rotated by `rotation`, so that it covers this quad.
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
    std::shared_ptr<const IPdfAppearance> _duplicatedAppearance;
    std::vector<Path2D> _paths;
    std::vector<std::shared_ptr<const IPdfImage>> _images;
    std::vector<Text2D> _text;
};
