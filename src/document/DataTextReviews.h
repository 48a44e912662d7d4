#pragma once

#include <document/DataAnnotationBase.h>

// A mark on text: one region for each marked run, in page space.
class DataTextReviewBase : public DataMarkupBase, public virtual IPdfTextReview {
public:
    std::vector<TextQuad2D> regions() const final { return _regions; }
    ColorComponents color() const final { return _color; }

    void setRegions(std::vector<TextQuad2D> regions) { _regions = std::move(regions); }
    void setColor(ColorComponents color) { _color = color; }

    // Cuts out what the other quads cover of the same lines of text. A region cut in its middle becomes two.
    void subtractRegions(const std::vector<TextQuad2D>& subtrahends);

protected:
    DataTextReviewBase() = default;
    DataTextReviewBase(const std::shared_ptr<IPdfTextReview>& source, bool populateElements);

private:
    std::vector<TextQuad2D> _regions;
    ColorComponents _color;
};

class DataTextHighlight : public DataTextReviewBase, public virtual IPdfTextHighlight {
public:
    DataTextHighlight() = default;
    explicit DataTextHighlight(const std::shared_ptr<IPdfTextHighlight>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::TextHighlight; }
};

class DataTextUnderline : public DataTextReviewBase, public virtual IPdfTextUnderline {
public:
    DataTextUnderline() = default;
    explicit DataTextUnderline(const std::shared_ptr<IPdfTextUnderline>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::TextUnderline; }
    UFloat strokeThickness() const final { return _strokeThickness; }

    void setStrokeThickness(UFloat thickness) { _strokeThickness = thickness; }

private:
    UFloat _strokeThickness;
};

class DataTextStrikeout : public DataTextReviewBase, public virtual IPdfTextStrikeout {
public:
    DataTextStrikeout() = default;
    explicit DataTextStrikeout(const std::shared_ptr<IPdfTextStrikeout>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::TextStrikeout; }
    UFloat strokeThickness() const final { return _strokeThickness; }

    void setStrokeThickness(UFloat thickness) { _strokeThickness = thickness; }

private:
    UFloat _strokeThickness;
};

class DataTextSquiggly : public DataTextReviewBase, public virtual IPdfTextSquiggly {
public:
    DataTextSquiggly() = default;
    explicit DataTextSquiggly(const std::shared_ptr<IPdfTextSquiggly>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::TextSquiggly; }
    UFloat strokeThickness() const final { return _strokeThickness; }

    void setStrokeThickness(UFloat thickness) { _strokeThickness = thickness; }

private:
    UFloat _strokeThickness = 1;
};
