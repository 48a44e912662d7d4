#pragma once

#include <document/IPdfAnnotation.h>
#include <document/IPdfPage.h>

#include <array>
#include <functional>

// Conditions of a search for pages. Each function adds a condition and returns this query.
class PageSearchQuery {
public:
    using Predicate = std::function<bool(const IPdfPage&)>;

    PageSearchQuery() = default;
    explicit PageSearchQuery(Predicate predicate) : _predicate(std::move(predicate)) { }

    PageSearchQuery& hasAnnotations();
    PageSearchQuery& hasNoAnnotations();
    PageSearchQuery& rotation(PageRotation rotation);
    // Accepts pages of this size in portrait and in landscape format.
    PageSearchQuery& paperSize(const PaperSize& paperSize);

    std::vector<std::shared_ptr<IPdfPage>> run(const std::vector<std::shared_ptr<IPdfPage>>& source) const;

private:
    bool accepts(const IPdfPage& page) const;

    std::optional<PageRotation> _rotation;
    std::optional<PaperSize> _paperSize;
    std::optional<bool> _hasAnnotations;
    Predicate _predicate;
};

// Conditions of a search for annotations, such as type and position. Each function sets a condition and returns this
// query.
class AnnotationSearchQuery {
public:
    using Predicate = std::function<bool(const IPdfAnnotation&)>;

    AnnotationSearchQuery() = default;
    explicit AnnotationSearchQuery(Predicate predicate) : _predicate(std::move(predicate)) { }

    AnnotationSearchQuery& isAny(const std::vector<PdfAnnotationType>& types); // further calls add types
    AnnotationSearchQuery& isMarkup();
    AnnotationSearchQuery& isTextReview();
    AnnotationSearchQuery& isNotTextReview();
    AnnotationSearchQuery& isWidget();
    AnnotationSearchQuery& inside(const Rectangle2D& container);
    AnnotationSearchQuery& hitTest(const Point2D& point);
    AnnotationSearchQuery& hitTest(const Line2D& line);
    AnnotationSearchQuery& hitTest(const Circle2D& circle);
    AnnotationSearchQuery& hitTest(const Rectangle2D& rectangle);

    std::vector<std::shared_ptr<IPdfAnnotation>> run(const std::vector<std::shared_ptr<IPdfAnnotation>>& source) const;

private:
    bool acceptsKind(PdfAnnotationType type) const;
    bool accepts(const IPdfAnnotation& annotation) const;

    std::optional<Point2D> _pointHitTest;
    std::optional<Line2D> _lineHitTest;
    std::optional<Circle2D> _circleHitTest;
    std::optional<Rectangle2D> _rectangleHitTest;
    std::optional<Rectangle2D> _rectangleContainerFull;
    std::optional<std::vector<PdfAnnotationType>> _types;
    bool _isMarkup = false;
    bool _isTextReview = false;
    bool _isNotTextReview = false;
    bool _isWidget = false;
    Predicate _predicate;
};

struct DocumentSearchResult {
    std::shared_ptr<IPdfPage> page; // not its number, which edits may change
    QString result; // the matched text
    QString ambientContent; // the match with the text around it
    std::vector<Rectangle2D> lines; // bounds of the match, one rectangle for each line of text
    qsizetype ambientStart = 0; // index in `ambientContent` from which to look for the match

    // Returns the text before the match, the match, and the text after it.
    std::array<QString, 3> extractResultSet() const;
};
