#pragma once

#include <document/DataAnnotationBase.h>

// Text markup, such as a highlight. Has one region for each marked run of text, in page space.
class DataTextReviewBase : public DataMarkupBase, public virtual IPdfTextReview {
public:
    std::vector<TextQuad2D> regions() const final { return _regions; }
    TextMarkStyle style() const final { return _style; }

    void setRegions(std::vector<TextQuad2D> regions) { _regions = std::move(regions); }
    void setColor(ColorComponents color) { _style.color = color; }
    void setStrokeThickness(UFloat thickness) { _style.strokeThickness = thickness; }

    // Removes the parts of the regions that these quads cover on the same line of text. A region that is cut in the
    // middle is split into two.
    void subtractRegions(const std::vector<TextQuad2D>& subtrahends);

protected:
    DataTextReviewBase() = default;
    DataTextReviewBase(const std::shared_ptr<IPdfTextReview>& source, bool populateElements);

private:
    std::vector<TextQuad2D> _regions;
    TextMarkStyle _style;
};

template <PdfAnnotationType kind, class TInterface>
class DataTextMark : public DataTextReviewBase, public virtual TInterface {
public:
    DataTextMark() = default;
    explicit DataTextMark(const std::shared_ptr<TInterface>& source, bool populateElements = false)
        : DataTextReviewBase(source, populateElements)
    {
    }

    PdfAnnotationType type() const final { return kind; }
};

using DataTextHighlight = DataTextMark<PdfAnnotationType::TextHighlight, IPdfTextHighlight>;
using DataTextUnderline = DataTextMark<PdfAnnotationType::TextUnderline, IPdfTextUnderline>;
using DataTextStrikeout = DataTextMark<PdfAnnotationType::TextStrikeout, IPdfTextStrikeout>;
using DataTextSquiggly = DataTextMark<PdfAnnotationType::TextSquiggly, IPdfTextSquiggly>;
