#pragma once

#include <engine/DefaultAppearance.h>
#include <engine/Obj.h>
#include <geometry/Line2D.h>
#include <geometry/TextQuad2D.h>

namespace rudu {

class Action;
class Field;

enum class AnnotType {
    Text, // a sticky note
    Link,
    FreeText,
    Line,
    Square,
    Circle,
    Polygon,
    PolyLine,
    Highlight,
    Underline,
    Squiggly,
    StrikeOut,
    Stamp,
    Caret,
    Ink,
    Popup,
    FileAttachment,
    Sound,
    Movie,
    Widget, // of a form field
    Screen,
    PrinterMark,
    TrapNet,
    Watermark,
    ThreeD,
    Redact,
    Projection,
    RichMedia,
    Unknown,
};

// One annotation, of any kind: what its dictionary says, in natural values. It is a handle: copies mean the same
// annotation. Nothing here redraws it: its appearance is what was set last. Reading what the kind does not have gives
// the default, and numbers from the file come back within their bounds.
class Annot {
public:
    Annot() = default;
    explicit Annot(Obj dictionary) : _dictionary(std::move(dictionary)) { }

    bool isValid() const; // a dictionary that tells its kind
    AnnotType type() const;
    bool isMarkup() const; // made by a reader: neither link, pop-up, form field nor part of the page's making
    bool isHidden() const; // not shown on a screen, whatever its appearance is
    bool isPrinted() const;
    Obj obj() const { return _dictionary; }

    Rectangle2D bounds() const;
    void setBounds(const Rectangle2D& bounds);

    // Readers keep notes upright on turned pages, and whatever else asks for it: they turn it about the upper left
    // corner of its bounds. So a note is shown beside them.
    Matrix2D uprightTurn(PageRotation page) const;
    Rectangle2D shownBounds(PageRotation page) const;
    void setShownBounds(const Rectangle2D& bounds, PageRotation page);
    // Keeps a note where it is shown when its page was turned, or when it went to another one.
    void stayInPlace(PageRotation before, PageRotation now);

    QString uniqueId() const;
    void setUniqueId(const QString& id);
    QString contents() const;
    void setContents(const QString& contents);
    QString title() const; // the author
    void setTitle(const QString& title);
    void setSubject(const QString& subject);
    std::optional<QDateTime> creationDate() const;
    void setCreationDate(const QDateTime& date);
    std::optional<QDateTime> modificationDate() const;
    void setModificationDate(const QDateTime& date);

    // The normal appearance; of a form field with several states the present one. Null when there is none.
    Obj appearance() const;
    void setAppearance(const Obj& form);
    // Unseen, for a free text whose letters are mere shapes: other programs find them then, and browsers do not take it
    // for an empty one, which they hide while somebody writes on the page.
    void addWordsBehindShapes();
    void removeAppearance();
    // A closed one, unless there is one. Pages list it only while a file is written, so no edit has to know of it.
    void providePopup();
    // Draws the usual picture of a sticky note; other kinds are left alone.
    void refreshNoteAppearance();

    std::optional<Color> color() const; // none when it has no components
    void setColor(std::optional<Color> color);
    std::optional<Color> interiorColor() const;
    void setInteriorColor(std::optional<Color> color);
    double opacity() const; // as written: files exist with 50 instead of 0.5
    void setOpacity(double opacity);
    double borderWidth() const;
    void setBorderWidth(double width); // solid, unless the border says otherwise
    std::vector<double> borderDashes() const; // empty for a solid one
    double borderEffectIntensity() const;
    void setBorderEffectIntensity(double intensity);
    bool isCloudy() const;
    void setCloudy(bool isCloudy);

    // Text marks; the corners of a quad in the order of the file.
    std::vector<TextQuad2D> quads() const;
    void setQuads(const std::vector<TextQuad2D>& quads);

    // Lines. An ending goes by its name in the file: "None", "OpenArrow", …
    Line2D line() const;
    void setLine(const Line2D& line);
    QByteArray startEnding() const;
    QByteArray endEnding() const;
    void setEndings(const QByteArray& start, const QByteArray& end);

    // Polygons and poly-lines.
    std::vector<Point2D> vertices() const;
    void setVertices(const std::vector<Point2D>& vertices);

    // Free texts: from what a callout points at to its box; empty for any other.
    std::vector<Point2D> leader() const;
    void setLeader(const std::vector<Point2D>& points);

    // Ink: one list of points for each stroke.
    std::vector<std::vector<Point2D>> inkStrokes() const;
    void setInkStrokes(const std::vector<std::vector<Point2D>>& strokes);

    // Of a free text or a form field, which may have it from the fields above it or from the form.
    std::optional<DefaultAppearance> defaultAppearance() const;
    void setDefaultAppearance(const DefaultAppearance& appearance);

    Action action() const; // of a link: its action, or its destination as one
    Field field() const; // of a widget

    bool operator==(const Annot&) const = default;

private:
    Obj _dictionary;
};

} // namespace rudu
