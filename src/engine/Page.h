#pragma once

#include <engine/Annot.h>
#include <geometry/Orientations.h>

namespace rudu {

// One page: its boxes, its turn, and the annotations on it. A handle: copies mean the same page, wherever it moves.
class Page {
public:
    Page() = default;
    explicit Page(Obj dictionary) : _dictionary(std::move(dictionary)) { }

    explicit operator bool() const { return _dictionary.isDict(); }
    int number() const; // from 1; 0 while the page has no place in its document
    Obj obj() const { return _dictionary; }

    // In points, y up, before any turn.
    Rectangle2D mediaBox() const;
    Rectangle2D cropBox() const; // what is to be seen of the media box: all of it when nothing else is said
    void setMediaBox(const Rectangle2D& box);
    void setCropBox(const Rectangle2D& box);
    PageRotation rotation() const;
    void setRotation(PageRotation rotation);
    double userUnit() const; // how many points one unit of the page is

    // From page space to the upright page: the turned crop box with its corner at (0, 0), the upper left one with y
    // down when flipped, else the lower left one with y up.
    Matrix2D defaultMatrix(bool flipY) const;

    int annotCount() const;
    Annot annot(int index) const;
    std::vector<Annot> annots() const;
    std::vector<Annot> fields() const; // that can be seen, in the order in which keys lead through them
    // An annotation that was taken off is the same object when it is put back.
    void insertAnnot(int index, const Annot& annot);
    void appendAnnot(const Annot& annot);
    void removeAnnot(int index);
    void removeAnnot(const Annot& annot); // nothing happens when it is not here
    void tidyAnnots(); // removes entries that are no annotations, or stand there twice
    // Makes the appearances of annotations a part of the page's content and takes them off, with their pop-ups. A form
    // field that is shown nowhere else leaves the form.
    void flatten(const std::vector<Annot>& annots);

    bool operator==(const Page&) const = default;

private:
    Obj _dictionary;
};

} // namespace rudu
