#pragma once

#include <engine/Annot.h>
#include <geometry/Orientations.h>

namespace rudu {

// A page with its boxes, rotation and annotations. A handle: copies refer to the same page, also after it was moved.
class Page {
public:
    Page() = default;
    explicit Page(Obj dictionary) : _dictionary(std::move(dictionary)) { }

    explicit operator bool() const { return _dictionary.isDict(); }
    int number() const; // starts at 1; 0 if the page is not part of the page tree
    Obj obj() const { return _dictionary; }

    // In page space: y points up, and the page's rotation is not applied.
    Rectangle2D mediaBox() const;
    Rectangle2D cropBox() const; // visible part of the media box; by default all of it
    void setMediaBox(const Rectangle2D& box);
    void setCropBox(const Rectangle2D& box);
    PageRotation rotation() const;
    void setRotation(PageRotation rotation);
    double userUnit() const; // size of a unit in page space, in points

    // Maps page space to the page as displayed, with its rotation. The origin is the top left corner of the crop box
    // with y pointing down (`flipY`), or the bottom left corner with y pointing up.
    Matrix2D defaultMatrix(bool flipY) const;

    int annotCount() const;
    Annot annot(int index) const;
    std::vector<Annot> annots() const;
    std::vector<Annot> fields() const; // visible form fields in tab order
    // A removed annotation can be inserted again, and stays the same object.
    void insertAnnot(int index, const Annot& annot);
    void appendAnnot(const Annot& annot);
    void removeAnnot(int index);
    void removeInvalidAnnots(); // removes invalid and duplicate entries
    // Draws the annotations into the page's content, and removes them with their popups. Form fields without other
    // widgets are removed from the form.
    void flatten(const std::vector<Annot>& annots);

    bool operator==(const Page&) const = default;

private:
    Obj _dictionary;
};

} // namespace rudu
