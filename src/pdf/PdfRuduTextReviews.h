#pragma once

#include <pdf/PdfRuduMarkupBase.h>

struct TextReviewValues : MarkupValues, TextMarkStyle {
    std::vector<TextQuad2D> regions;
};

// Text markup. It belongs to the text, so it cannot be moved.
class PdfRuduTextReviewBase : public PdfRuduMarkupBase, public virtual IPdfTextReview {
public:
    using PdfRuduMarkupBase::PdfRuduMarkupBase;

    std::vector<TextQuad2D> regions() const final { return values<TextReviewValues>()->regions; }
    TextMarkStyle style() const final { return *values<TextReviewValues>(); }

    bool isValid() const override { return !values<TextReviewValues>()->regions.empty(); }
    void transform(const Matrix2D&) override { }

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
};

template <class TInterface> class PdfRuduTextMark : public PdfRuduTextReviewBase, public virtual TInterface {
public:
    using PdfRuduTextReviewBase::PdfRuduTextReviewBase;

protected:
    DataAppearance::Ptr buildAppearance(const Matrix2D&) override { return DataAppearance::from(*this); }
};

using PdfRuduTextHighlight = PdfRuduTextMark<IPdfTextHighlight>;
using PdfRuduTextUnderline = PdfRuduTextMark<IPdfTextUnderline>;
using PdfRuduTextStrikeout = PdfRuduTextMark<IPdfTextStrikeout>;
using PdfRuduTextSquiggly = PdfRuduTextMark<IPdfTextSquiggly>;
