#pragma once

#include <pdf/PdfRuduMarkupBase.h>

struct TextReviewValues : MarkupValues {
    std::vector<TextQuad2D> regions;
    ColorComponents color;
    UFloat strokeThickness;
};

// A mark on text. It belongs to the text, so nobody moves it.
class PdfRuduTextReviewBase : public PdfRuduMarkupBase, public virtual IPdfTextReview {
public:
    using PdfRuduMarkupBase::PdfRuduMarkupBase;

    std::vector<TextQuad2D> regions() const final { return values<TextReviewValues>()->regions; }
    ColorComponents color() const final { return values<TextReviewValues>()->color; }

    bool isValid() const override { return !values<TextReviewValues>()->regions.empty(); }
    void transform(const Matrix2D&) override { }

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
};

class PdfRuduTextHighlight : public PdfRuduTextReviewBase, public virtual IPdfTextHighlight {
public:
    using PdfRuduTextReviewBase::PdfRuduTextReviewBase;

protected:
    DataAppearance::Ptr buildAppearance(const Matrix2D&) override { return DataAppearance::from(*this); }
};

// The marks that are drawn as lines.
template <class TInterface> class PdfRuduTextLineMark : public PdfRuduTextReviewBase, public virtual TInterface {
public:
    using PdfRuduTextReviewBase::PdfRuduTextReviewBase;

    UFloat strokeThickness() const final { return values<TextReviewValues>()->strokeThickness; }

protected:
    DataAppearance::Ptr buildAppearance(const Matrix2D&) override { return DataAppearance::from(*this); }
};

using PdfRuduTextUnderline = PdfRuduTextLineMark<IPdfTextUnderline>;
using PdfRuduTextStrikeout = PdfRuduTextLineMark<IPdfTextStrikeout>;
using PdfRuduTextSquiggly = PdfRuduTextLineMark<IPdfTextSquiggly>;
