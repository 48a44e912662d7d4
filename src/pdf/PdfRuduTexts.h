#pragma once

#include <pdf/PdfRuduMarkupBase.h>

class PdfRuduFreeText : public PdfRuduMarkupBase, public virtual IPdfFreeText {
public:
    using PdfRuduMarkupBase::PdfRuduMarkupBase;

    TextStyle style() const final;

    std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args) override;

protected:
    struct Values;
    std::shared_ptr<AnnotationValues> readValues() const override;
    DataAppearance::Ptr buildAppearance(const Matrix2D& transformation) override;
    void transformPoints(const Matrix2D& matrix) override;
    void preserveAppearanceStyle() override;

private:
    // Whether the text only exists in an appearance by other software, which cannot be regenerated.
    bool hasOnlyAppearance();
    double heightFor(const Matrix2D& transformation) const;
    double scaleOfHeight(const Matrix2D& transformation) const;

    std::optional<bool> _hadContents; // false if there was only an appearance before the first change
    std::optional<double> _height; // height of the box before it was extended to fit its text
};

// A sticky note. Its bounds are the area in which viewers display it, upright on every page. The rotation that makes it
// upright is not part of its appearance, so that a copy on a page with another rotation is upright, too.
class PdfRuduNote : public PdfRuduMarkupBase, public virtual IPdfNote {
public:
    using PdfRuduMarkupBase::PdfRuduMarkupBase;

    void updateBounds(const Rectangle2D& bounds) override;

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
    Rectangle2D readBounds() const override;
    DataAppearance::Ptr buildAppearance(const Matrix2D&) override { return nullptr; }
};
