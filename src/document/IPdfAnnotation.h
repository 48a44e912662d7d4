#pragma once

#include <document/IPdfAppearance.h>
#include <document/IPdfMeasure.h>
#include <framework/Event.h>
#include <geometry/Circle2D.h>
#include <geometry/LineArrow.h>

#include <QDateTime>
#include <QUrl>

// An annotation on a page: either one of an open document, or a record (see DataPageElementBase).
class IPdfAnnotation : public virtual IPdfElement {
public:
    virtual PdfAnnotationType type() const = 0;
    virtual QString id() const = 0;
    virtual std::optional<QDateTime> dateCreated() const = 0;
    virtual std::optional<QDateTime> dateModified() const = 0;
    virtual std::shared_ptr<IPdfAppearance> appearance() const = 0; // may be null
    virtual QString contents() const = 0; // the text of a note or free text, or a comment
    virtual Angle rotation() const = 0; // of the appearance
    virtual bool isHidden() const = 0; // not displayed on the screen, but may be printed
    virtual bool isReplyTo(const IPdfAnnotation& annotation) const = 0;

    // Only for annotations that belong to a document. Annotation records (`DataAnnotationBase`) throw.
    virtual bool hitTest(const Point2D& pagePoint) const = 0;
    virtual bool hitTest(const Line2D& pageLine) const = 0;
    virtual bool hitTest(const Rectangle2D& pageRegion) const = 0;
    virtual bool hitTest(const Circle2D& circle) const = 0;

    // Raised on the thread that changed the annotation. Records never raise it.
    Event<const std::shared_ptr<IPdfAnnotation>&> modified;
};

// An annotation that a user creates, unlike links and form fields.
class IPdfMarkup : public virtual IPdfAnnotation {
public:
    virtual QString author() const = 0;
    virtual Proportion opacity() const = 0;
};

// The properties that all shapes have. They are in one struct, so that code that copies a shape cannot forget any.
struct ShapeStyle {
    UFloat strokeThickness;
    ColorComponents strokeColor;
    ColorComponents fillColor;
    bool isCloudy = false;
    double borderEffectIntensity = 0; // intensity of the cloud effect (/BE)
    std::shared_ptr<const IPdfMeasure> measure; // null if the shape is not measured
};

class IPdfShape : public virtual IPdfMarkup {
public:
    virtual ShapeStyle style() const = 0;

    UFloat strokeThickness() const { return style().strokeThickness; }
    ColorComponents strokeColor() const { return style().strokeColor; }
    ColorComponents fillColor() const { return style().fillColor; }
    bool isCloudy() const { return style().isCloudy; }
    double borderEffectIntensity() const { return style().borderEffectIntensity; }
    std::shared_ptr<const IPdfMeasure> measure() const { return style().measure; }
};

class IPdfRectangle : public virtual IPdfShape { };

class IPdfEllipse : public virtual IPdfShape { };

struct LineWithEnds {
    Line2D line;
    LineEndStyle startStyle = LineEndStyle::None;
    LineEndStyle endStyle = LineEndStyle::None;
};

class IPdfLine : public virtual IPdfShape {
public:
    virtual LineWithEnds lineWithEnds() const = 0;

    Line2D line() const { return lineWithEnds().line; }
    LineEndStyle startStyle() const { return lineWithEnds().startStyle; }
    LineEndStyle endStyle() const { return lineWithEnds().endStyle; }
};

class IPdfPolygon : public virtual IPdfShape {
public:
    virtual Polygon2D shape() const = 0;
};

// Freehand ink.
class IPdfPath : public virtual IPdfShape {
public:
    virtual PathGeometry2D inkPaths() const = 0;
    virtual bool isHighlightMode() const = 0;
};

struct TextStyle {
    UFloat fontSize;
    ColorComponents foreground;
    PageRotation pageRotation = PageRotation::None; // rotation of the page on which the text is upright
};

class IPdfFreeText : public virtual IPdfMarkup {
public:
    virtual TextStyle style() const = 0;

    UFloat fontSize() const { return style().fontSize; }
    ColorComponents foreground() const { return style().foreground; }
};

class IPdfNote : public virtual IPdfMarkup { };

struct TextMarkStyle {
    ColorComponents color;
    UFloat strokeThickness; // not used by highlights
};

// Text markup, with one quad for each marked run of text.
class IPdfTextReview : public virtual IPdfMarkup {
public:
    virtual std::vector<TextQuad2D> regions() const = 0;
    virtual TextMarkStyle style() const = 0;

    ColorComponents color() const { return style().color; }
};

class IPdfTextHighlight : public virtual IPdfTextReview { };

class IPdfTextLineMark : public virtual IPdfTextReview {
public:
    UFloat strokeThickness() const { return style().strokeThickness; }
};

class IPdfTextUnderline : public virtual IPdfTextLineMark { };

class IPdfTextStrikeout : public virtual IPdfTextLineMark { };

class IPdfTextSquiggly : public virtual IPdfTextLineMark { };

// A link to a URL or to a page of the document.
class IPdfLink : public virtual IPdfAnnotation {
public:
    virtual QUrl uri() const = 0;
    virtual std::shared_ptr<IPdfPage> targetPage() const = 0;
    virtual std::optional<Point2D> targetPoint() const = 0; // on the target page; not set for the whole page
};
