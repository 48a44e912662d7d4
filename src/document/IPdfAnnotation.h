#pragma once

#include <document/IPdfAppearance.h>
#include <document/IPdfMeasure.h>
#include <framework/Event.h>
#include <geometry/Circle2D.h>
#include <geometry/LineArrow.h>

#include <QDateTime>
#include <QUrl>

// An annotation on a page: live in an open document, or a record of one.
class IPdfAnnotation : public virtual IPdfElement {
public:
    virtual PdfAnnotationType type() const = 0;
    virtual QString id() const = 0;
    virtual std::optional<QDateTime> dateCreated() const = 0;
    virtual std::optional<QDateTime> dateModified() const = 0;
    virtual std::shared_ptr<IPdfAppearance> appearance() const = 0; // may be absent
    virtual QString contents() const = 0; // the text of a note or free text, or a comment
    virtual Angle rotation() const = 0; // of the appearance
    virtual bool isHidden() const = 0; // on a screen
    virtual bool isAnswerTo(const IPdfAnnotation& annotation) const = 0;

    // Only live annotations can be hit; a record throws.
    virtual bool hitTest(const Point2D& pagePoint) const = 0;
    virtual bool hitTest(const Line2D& pageLine) const = 0;
    virtual bool hitTest(const Rectangle2D& pageRegion) const = 0;
    virtual bool hitTest(const Circle2D& circle) const = 0;

    // Raised on the thread of the edit, never by a record.
    Event<const std::shared_ptr<IPdfAnnotation>&> modified;
};

// An annotation that a user authors.
class IPdfMarkup : public virtual IPdfAnnotation {
public:
    virtual QString author() const = 0;
    virtual Proportion opacity() const = 0;
};

// What all shapes have. Records and live annotations hold such a value as a whole, so a copy of one lacks nothing.
struct ShapeStyle {
    UFloat strokeThickness;
    ColorComponents strokeColor;
    ColorComponents fillColor;
    bool isCloudy = false;
    double borderEffectIntensity = 0; // of the cloud
    std::shared_ptr<const IPdfMeasure> measure; // none for a plain shape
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
    PageRotation turn = PageRotation::None; // of the page on which the text is upright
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
    UFloat strokeThickness; // of the marks that are lines
};

// A mark on text, with one quad for each marked run.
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

// Leads to an address, or to a page of the document.
class IPdfLink : public virtual IPdfAnnotation {
public:
    virtual QUrl uri() const = 0;
    virtual std::shared_ptr<IPdfPage> targetPage() const = 0;
    virtual std::optional<Point2D> targetPoint() const = 0; // of the page; none: all of it is meant
};
