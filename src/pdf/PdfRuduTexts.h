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
    void leaveDrawing() override;

private:
    bool isOnlyDrawn(); // its words stand nowhere but in another program's drawing, which nobody could make anew
    double heightFor(const Matrix2D& transformation) const;
    double scaleOfHeight(const Matrix2D& transformation) const;

    std::optional<bool> _hadWords; // before the first change
    std::optional<double> _height; // of the box as somebody drew it; the present one may have grown with its text
};

// A sticky note. Its bounds are where readers show it, upright on every page, and its drawing is told without that
// turn: so copies are upright wherever they go.
class PdfRuduNote : public PdfRuduMarkupBase, public virtual IPdfNote {
public:
    using PdfRuduMarkupBase::PdfRuduMarkupBase;

    void updateBounds(const Rectangle2D& bounds) override;

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
    Rectangle2D readBounds() const override;
    DataAppearance::Ptr buildAppearance(const Matrix2D&) override { return nullptr; }
};
