#pragma once

#include <document/IPdfAnnotation.h>
#include <document/IPdfPage.h>

#include <array>
#include <functional>

// Which pages somebody is looking for. Each call narrows the query and returns it.
class PageSearchQuery {
public:
    using Predicate = std::function<bool(const IPdfPage&)>;

    PageSearchQuery() = default;
    explicit PageSearchQuery(Predicate predicate) : _predicate(std::move(predicate)) { }

    PageSearchQuery& hasAnnotations();
    PageSearchQuery& hasNoAnnotations();
    PageSearchQuery& rotation(PageRotation rotation);
    // In either orientation.
    PageSearchQuery& paperSize(const PaperSize& paperSize);

    std::vector<std::shared_ptr<IPdfPage>> run(const std::vector<std::shared_ptr<IPdfPage>>& source) const;

private:
    bool accepts(const IPdfPage& page) const;

    std::optional<PageRotation> _rotation;
    std::optional<PaperSize> _paperSize;
    std::optional<bool> _hasAnnotations;
    Predicate _predicate;
};

// Which annotations somebody is looking for: by kind, by place, by what they touch. Each call narrows the query and
// returns it.
class AnnotationSearchQuery {
public:
    using Predicate = std::function<bool(const IPdfAnnotation&)>;

    AnnotationSearchQuery() = default;
    explicit AnnotationSearchQuery(Predicate predicate) : _predicate(std::move(predicate)) { }

    AnnotationSearchQuery& isAny(const std::vector<PdfAnnotationType>& types); // further calls add kinds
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

// One hit of a text search.
struct DocumentSearchResult {
    std::shared_ptr<IPdfPage> page; // and no number: others may come and go
    QString result; // the matched text
    QString ambientContent; // the text around it
    std::vector<Rectangle2D> lines; // one for each that it touches
    qsizetype ambientStart = 0; // from where on the match is looked for in that text

    // The text before the match, the match, and the text after it.
    std::array<QString, 3> extractResultSet() const;
};
