#pragma once

#include <document/DataAppearance.h>
#include <pdf/PdfRuduAnnotationBase.h>

#include <typeinfo>

struct MarkupValues : AnnotationValues {
    QString author;
    Proportion opacity = 1;
};

// An annotation that somebody authored: it can be moved, restyled and rewritten.
//
// Its drawing is made anew only when what it shows has changed. A drawing by another program may hold more than anybody
// here could draw again, so it is kept, and comes back together with the values that it belongs to. Another color goes
// into a copy of it.
class PdfRuduMarkupBase : public PdfRuduAnnotationBase, public virtual IPdfMarkup {
public:
    using PdfRuduAnnotationBase::PdfRuduAnnotationBase;

    QString author() const final { return values<MarkupValues>()->author; }
    Proportion opacity() const final { return values<MarkupValues>()->opacity; }

    // While the engine is held.
    void drawIfMissing();
    // Without a pop-up, browsers show no sign of a comment, and replace it by the next one.
    void providePopup();
    void transform(const Matrix2D& matrix) override;
    void update(const std::shared_ptr<DataPageElementBase>& record) override;

protected:
    using Write = std::function<void(rudu::Annot&)>;
    using Repaint = std::function<rudu::Obj(const rudu::Obj& drawing)>; // null where that cannot be done

    void readInto(MarkupValues& values) const;

    // The drawing that the annotation's values ask for, as it would be after that transformation. Null when they do not
    // tell: a picture, the symbol of a note and stretched ink keep the drawing that they have.
    virtual DataAppearance::Ptr buildAppearance(const Matrix2D& transformation = {}) = 0;
    // What the annotation says of its place besides its bounds.
    virtual void transformPoints(const Matrix2D&) { }
    // Another drawing comes in place of the present one. What only that one tells is written down now.
    virtual void leaveDrawing() { }

    // Gives the annotation new values, and the drawing that goes with them: one that was kept, what `repaint` makes of
    // it, or a new one.
    void change(const Write& write, const Repaint& repaint = {});

    // The arguments as those of this kind of annotation.
    template <class TArgs> static const TArgs& editArgsFor(const TArgs& own, const IAnnotEditArgs& args)
    {
        Guard::isTrue(typeid(own) == typeid(args),
            QStringLiteral("The changes are meant for another kind of annotation."), "args");
        return static_cast<const TArgs&>(args);
    }

    // From the drawing's own space to the page.
    Matrix2D placement() const { return placementIn(*values<AnnotationValues>()); }
    static Matrix2D placementIn(const AnnotationValues& values);
    // The box of the drawing on the page, and how far it is turned.
    std::pair<Angle, Polygon2D> turnedBox(const Matrix2D& transformation) const;
    // Whether such a box is something else than a turned rectangle.
    static bool isSlanted(const Polygon2D& box);
    bool isPicture() const;

private:
    struct Drawing {
        DataAppearance::Ptr likeness; // what would have been drawn here for the values of that time
        rudu::Obj form;
        Rectangle2D bounds;
    };

    void rewrite(const Write& write);
    void keep(const DataAppearance::Ptr& likeness);
    void redraw(const DataAppearance::Ptr& before, const DataAppearance::Ptr& now, const Repaint& repaint = {});
    void draw(const DataAppearance::Ptr& drawing);
    void place(const Matrix2D& placement); // moves, turns and stretches the drawing as it is
    void show(const rudu::Obj& form, const Rectangle2D& bounds);

    std::vector<Drawing> _kept; // the first one, and copies of it in other colors
    bool _isKeptShown = true;
    std::pair<QString, rudu::Obj> _richText; // the contents with their fonts, as another program wrote them
};
