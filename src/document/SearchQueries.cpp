#include <document/SearchQueries.h>

#include <document/DocumentExtensions.h>

PageSearchQuery& PageSearchQuery::hasAnnotations()
{
    _hasAnnotations = true;
    return *this;
}

PageSearchQuery& PageSearchQuery::hasNoAnnotations()
{
    _hasAnnotations = false;
    return *this;
}

PageSearchQuery& PageSearchQuery::rotation(PageRotation rotation)
{
    _rotation = rotation;
    return *this;
}

PageSearchQuery& PageSearchQuery::paperSize(const PaperSize& paperSize)
{
    _paperSize = paperSize;
    return *this;
}

bool PageSearchQuery::accepts(const IPdfPage& page) const
{
    // All custom sizes match each other, because a search for a custom size means "not a standard size".
    if (_paperSize && page.paperSize().type() != _paperSize->type()
        && !page.paperSize().dimensions().isEquivalent(*_paperSize))
        return false;
    return (!_rotation || page.rotation() == *_rotation)
        && (!_hasAnnotations || page.hasAnnotations() == *_hasAnnotations) && (!_predicate || _predicate(page));
}

std::vector<std::shared_ptr<IPdfPage>> PageSearchQuery::run(const std::vector<std::shared_ptr<IPdfPage>>& source) const
{
    std::vector<std::shared_ptr<IPdfPage>> result;
    std::ranges::copy_if(source, std::back_inserter(result), [this](const auto& page) { return accepts(*page); });
    return result;
}

AnnotationSearchQuery& AnnotationSearchQuery::isAny(const std::vector<PdfAnnotationType>& types)
{
    if (!_types)
        _types.emplace();
    _types->insert(_types->end(), types.begin(), types.end());
    return *this;
}

AnnotationSearchQuery& AnnotationSearchQuery::isMarkup()
{
    _isMarkup = true;
    _isTextReview = _isWidget = false;
    return *this;
}

AnnotationSearchQuery& AnnotationSearchQuery::isTextReview()
{
    _isTextReview = true;
    _isMarkup = _isWidget = false;
    return *this;
}

AnnotationSearchQuery& AnnotationSearchQuery::isNotTextReview()
{
    _isNotTextReview = true;
    _isTextReview = _isWidget = false;
    return *this;
}

AnnotationSearchQuery& AnnotationSearchQuery::isWidget()
{
    _isWidget = true;
    _isMarkup = _isTextReview = _isNotTextReview = false;
    return *this;
}

AnnotationSearchQuery& AnnotationSearchQuery::inside(const Rectangle2D& container)
{
    _rectangleContainerFull = container;
    return *this;
}

AnnotationSearchQuery& AnnotationSearchQuery::hitTest(const Point2D& point)
{
    _pointHitTest = point;
    return *this;
}

AnnotationSearchQuery& AnnotationSearchQuery::hitTest(const Line2D& line)
{
    _lineHitTest = line;
    return *this;
}

AnnotationSearchQuery& AnnotationSearchQuery::hitTest(const Circle2D& circle)
{
    _circleHitTest = circle;
    return *this;
}

AnnotationSearchQuery& AnnotationSearchQuery::hitTest(const Rectangle2D& rectangle)
{
    _rectangleHitTest = rectangle;
    return *this;
}

bool AnnotationSearchQuery::acceptsKind(PdfAnnotationType type) const
{
    if (_types && std::ranges::find(*_types, type) == _types->end())
        return false;
    if (_isMarkup ? !::isMarkup(type) : _isWidget && !::isWidget(type))
        return false;
    return _isTextReview ? ::isTextReview(type) : !_isNotTextReview || !::isTextReview(type);
}

// The cheap tests come first, because an eraser calls this for every annotation of the page with every move.
bool AnnotationSearchQuery::accepts(const IPdfAnnotation& annotation) const
{
    return acceptsKind(annotation.type())
        && (!_rectangleContainerFull || _rectangleContainerFull->contains(annotation.bounds()))
        && (!_pointHitTest || annotation.hitTest(*_pointHitTest))
        && (!_lineHitTest || annotation.hitTest(*_lineHitTest))
        && (!_circleHitTest || annotation.hitTest(*_circleHitTest))
        && (!_rectangleHitTest || annotation.hitTest(*_rectangleHitTest)) && (!_predicate || _predicate(annotation));
}

std::vector<std::shared_ptr<IPdfAnnotation>> AnnotationSearchQuery::run(
    const std::vector<std::shared_ptr<IPdfAnnotation>>& source) const
{
    std::vector<std::shared_ptr<IPdfAnnotation>> result;
    std::ranges::copy_if(
        source, std::back_inserter(result), [this](const auto& annotation) { return accepts(*annotation); });
    return result;
}

std::array<QString, 3> DocumentSearchResult::extractResultSet() const
{
    const qsizetype start = ambientContent.indexOf(result, ambientStart);
    if (start < 0)
        return {QString(), result, QString()};
    return {ambientContent.left(start), result, ambientContent.mid(start + result.size())};
}
