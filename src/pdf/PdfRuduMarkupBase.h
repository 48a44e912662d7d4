#pragma once

#include <document/DataAppearance.h>
#include <pdf/PdfRuduAnnotationBase.h>

#include <typeinfo>

struct MarkupValues : AnnotationValues {
    QString author;
    Proportion opacity = 1;
};

// A markup annotation, which can be moved and edited.
//
// The appearance is only regenerated if it would look different. Appearance streams written by other software may
// contain graphics that this program cannot regenerate. They are kept, and undo restores them together with the
// matching values. A change of the color is applied to a copy of the appearance stream.
class PdfRuduMarkupBase : public PdfRuduAnnotationBase, public virtual IPdfMarkup {
public:
    using PdfRuduAnnotationBase::PdfRuduAnnotationBase;

    QString author() const final { return values<MarkupValues>()->author; }
    Proportion opacity() const final { return values<MarkupValues>()->opacity; }

    // These require an EngineLock.
    void drawIfMissing();
    // Adds a popup if the annotation has a comment. Otherwise, Firefox would not show the comment, and would overwrite
    // it when a user adds another one.
    void providePopup();
    void transform(const Matrix2D& matrix) override;
    void update(const std::shared_ptr<DataPageElementBase>& record) override;

protected:
    using Write = std::function<void(rudu::Annot&)>;
    // Returns a copy of the appearance stream in another color, or null if this is not possible.
    using Repaint = std::function<rudu::Obj(const rudu::Obj& appearanceStream)>;

    void readInto(MarkupValues& values) const;

    // Returns the appearance for the current values, as it would be after this transformation. Returns null if the
    // values are not sufficient, as for images, note icons and scaled ink. These keep their appearance.
    virtual DataAppearance::Ptr buildAppearance(const Matrix2D& transformation = {}) = 0;
    // Transforms the geometry that an annotation has in addition to its bounds, such as the end points of a line.
    virtual void transformPoints(const Matrix2D&) { }
    // Called before the appearance is replaced. Copies style values to the annotation dictionary if only the appearance
    // stream contains them.
    virtual void preserveAppearanceStyle() { }

    // Changes the values of the annotation. If this affects the appearance, shows the original appearance if it matches
    // the new values, otherwise the result of `repaint`, or else a newly generated appearance.
    void change(const Write& write, const Repaint& repaint = {});

    // Casts the arguments to the type for this annotation. Throws if they have another type.
    template <class TArgs> static const TArgs& editArgsFor(const TArgs& own, const IAnnotEditArgs& args)
    {
        Guard::isTrue(typeid(own) == typeid(args),
            QStringLiteral("The changes are meant for another kind of annotation."), "args");
        return static_cast<const TArgs&>(args);
    }

    // Maps appearance space to the page.
    Matrix2D placement() const { return placementIn(*values<AnnotationValues>()); }
    static Matrix2D placementIn(const AnnotationValues& values);
    // Returns the rotation and the corners of the appearance's bounding box on the page, after this transformation.
    std::pair<Angle, Polygon2D> rotatedBox(const Matrix2D& transformation) const;
    // Whether the box was sheared, so that it is not a rectangle any more.
    static bool isSheared(const Polygon2D& box);
    bool isImage() const;

private:
    struct Original {
        // Appearance that this program would have generated instead of `form`. If the annotation gets the same values
        // again, `form` is used again.
        DataAppearance::Ptr generatedAppearance;
        rudu::Obj form;
        Rectangle2D bounds;
    };

    void rewrite(const Write& write);
    void keepOriginal(const DataAppearance::Ptr& generatedAppearance);
    void redraw(const DataAppearance::Ptr& before, const DataAppearance::Ptr& now, const Repaint& repaint = {});
    void draw(const DataAppearance::Ptr& newAppearance);
    void setPlacement(const Matrix2D& placement); // moves, rotates and scales the current appearance
    void show(const rudu::Obj& form, const Rectangle2D& bounds);

    std::vector<Original> _originals; // the original appearance, and copies in other colors
    bool _isOriginalShown = true;
    std::pair<QString, rudu::Obj> _richText; // contents, and their rich text version (/RC) by other software
};
