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
    Widget, // a form field on a page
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

// Typed access to the dictionary of an annotation. A handle: copies refer to the same annotation. Setters do not update
// the appearance stream. Getters return a default if an entry is missing, and clamp border widths and opacities.
class Annot {
public:
    Annot() = default;
    explicit Annot(Obj dictionary) : _dictionary(std::move(dictionary)) { }

    bool isValid() const { return _dictionary.find("Subtype").asName().has_value(); } // has a /Subtype
    AnnotType type() const;
    bool isMarkup() const; // a markup annotation as defined by PDF: a highlight, but not a link, popup or widget
    bool isHidden() const; // has the Hidden or NoView flag
    bool isPrinted() const;
    Obj obj() const { return _dictionary; }

    Rectangle2D bounds() const { return _dictionary.find("Rect").asRectangle().value_or(Rectangle2D()); }
    void setBounds(const Rectangle2D& bounds) { _dictionary.put("Rect", bounds); }

    // Sticky notes, and annotations with the NoRotate flag, stay upright on rotated pages: viewers rotate them about
    // the top left corner of `bounds`, and so display them next to that rectangle. `noRotateTransform` is this
    // rotation, `displayedBounds` the displayed area.
    Matrix2D noRotateTransform(PageRotation page) const;
    Rectangle2D displayedBounds(PageRotation page) const;
    void setDisplayedBounds(const Rectangle2D& bounds, PageRotation page);
    // Keeps the displayed position of a sticky note after the page was rotated, or after the note was moved to a page
    // with another rotation.
    void keepDisplayedPosition(PageRotation before, PageRotation now);

    QString uniqueId() const { return text("NM"); }
    void setUniqueId(const QString& id) { _dictionary.put("NM", id); }
    QString contents() const { return text("Contents"); }
    void setContents(const QString& contents) { _dictionary.put("Contents", contents); }
    QString title() const { return text("T"); } // the author
    void setTitle(const QString& title) { _dictionary.put("T", title); }
    void setSubject(const QString& subject) { _dictionary.put("Subj", subject); }
    std::optional<QDateTime> creationDate() const { return _dictionary.find("CreationDate").asDate(); }
    void setCreationDate(const QDateTime& date) { _dictionary.put("CreationDate", date); }
    std::optional<QDateTime> modificationDate() const { return _dictionary.find("M").asDate(); }
    void setModificationDate(const QDateTime& date) { _dictionary.put("M", date); }

    // Returns the normal appearance stream, or null if there is none. For check boxes and radio buttons, which have one
    // for each state, returns that of the current state.
    Obj appearance() const;
    void setAppearance(const Obj& form);
    // For free text whose glyphs are drawn as paths: adds the text invisibly to the appearance stream. Otherwise, other
    // programs could not search it, and Firefox would hide the annotation while its editing tools are in use.
    void addInvisibleText();
    void removeAppearance();
    // Adds a closed popup annotation unless there is one. Popups are added to the page's /Annots only while a file is
    // written, so that other code does not have to handle them.
    void providePopup();
    // Generates the appearance stream of a sticky note, with the default icon. Does nothing for other types.
    void refreshNoteAppearance();

    std::optional<Color> color() const; // nothing if /C is missing or empty
    void setColor(std::optional<Color> color);
    std::optional<Color> interiorColor() const;
    void setInteriorColor(std::optional<Color> color);
    double opacity() const; // not normalized: some files contain 50 instead of 0.5
    void setOpacity(double opacity) { _dictionary.put("CA", opacity); }
    double borderWidth() const;
    void setBorderWidth(double width); // also makes the border solid if it has no style
    std::vector<double> borderDashes() const; // empty for a solid border
    double borderEffectIntensity() const;
    void setBorderEffectIntensity(double intensity);
    bool isCloudy() const;
    void setCloudy(bool isCloudy);

    // Text markup: the marked areas. Their corners are in the order of the file, which depends on the program that
    // wrote it.
    std::vector<TextQuad2D> quads() const;
    void setQuads(const std::vector<TextQuad2D>& quads);

    // Lines. Line endings are PDF names: "None", "OpenArrow", …
    Line2D line() const;
    void setLine(const Line2D& line);
    QByteArray startEnding() const { return _dictionary.find("LE").at(0).asName().value_or("None"); }
    QByteArray endEnding() const { return _dictionary.find("LE").at(1).asName().value_or("None"); }
    void setEndings(const QByteArray& start, const QByteArray& end);

    // Polygons and poly-lines.
    std::vector<Point2D> vertices() const;
    void setVertices(const std::vector<Point2D>& vertices);

    // Free text: the callout line, from its target to the text box. Empty without a callout.
    std::vector<Point2D> leader() const;
    void setLeader(const std::vector<Point2D>& points);

    // Ink: one list of points for each stroke.
    std::vector<std::vector<Point2D>> inkStrokes() const;
    void setInkStrokes(const std::vector<std::vector<Point2D>>& strokes);

    // The text style of a free text annotation or form field. Fields may inherit it from a parent field or the form.
    std::optional<DefaultAppearance> defaultAppearance() const;
    void setDefaultAppearance(const DefaultAppearance& appearance);

    Action action() const; // a link's action, or its destination as a GoTo action
    Field field() const; // only valid for widgets

    bool operator==(const Annot&) const = default;

private:
    QString text(const char* key) const { return _dictionary.find(key).asText().value_or(QString()); }

    Obj _dictionary;
};

} // namespace rudu
