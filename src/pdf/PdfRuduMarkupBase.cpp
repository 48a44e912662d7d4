#include <pdf/PdfRuduMarkupBase.h>

#include <document/DataAnnotationBase.h>
#include <engine/ElementReader.h>
#include <engine/PDFDoc.h>
#include <pdf/AnnotationWriting.h>
#include <pdf/AppearanceWriting.h>
#include <pdf/PdfRuduAppearance.h>

#include <algorithm>
#include <QRegularExpression>

namespace {

constexpr double coordinateTolerance = 0.01; // in points; smaller differences may be rounding errors in the file

std::vector<Point2D> pointsOnPage(const Path2D& path, const Matrix2D& placement)
{
    std::vector<Point2D> points;
    for (const PathFigure2D& figure : path.data.figures)
        for (const Point2D& point : figure.getVertices())
            points.push_back(point.transform(path.transform * placement));
    return points;
}

bool isSamePoint(const Point2D& a, const Point2D& b)
{
    return a.equalTo(b, coordinateTolerance);
}

// Whether two appearances look the same, apart from rounding errors.
bool looksLike(const DataAppearance::Ptr& a, const DataAppearance::Ptr& b)
{
    if (!a || !b)
        return a == b;
    const auto isSamePath = [&](const Path2D& p, const Path2D& q) {
        return p.stroke == q.stroke && p.fill == q.fill && std::abs(p.strokeThickness - q.strokeThickness) < 0.0005
            && std::ranges::equal(pointsOnPage(p, a->matrix()), pointsOnPage(q, b->matrix()), isSamePoint);
    };
    const auto isSameText = [&](const Text2D& p, const Text2D& q) {
        return p.text() == q.text() && p.fill == q.fill && std::abs(p.fontSize - q.fontSize) < coordinateTolerance
            && isSamePoint(
                Point2D().transform(p.transform * a->matrix()), Point2D().transform(q.transform * b->matrix()));
    };
    const auto corners = [](const DataAppearance& appearance) {
        return appearance.bounds().transform(appearance.matrix()).points();
    };
    return std::ranges::equal(corners(*a), corners(*b), isSamePoint)
        && std::ranges::equal(a->paths(), b->paths(), isSamePath)
        && std::ranges::equal(a->text(), b->text(), isSameText);
}

// Returns the label of a measured shape, which is also written to its contents.
QString labelOf(const DataAppearance::Ptr& appearance)
{
    const auto texts = appearance ? appearance->text() : std::vector<Text2D>();
    return texts.size() == 1 ? texts.front().text() : QString();
}

// Whether the contents are the label of a measurement, and not a comment. Other software may format the label
// differently, such as "1250.00 m" instead of "1.250,0m".
bool isLabel(const QString& contents, const QString& label)
{
    static const QRegularExpression size(
        QStringLiteral("^(\\d[\\d.,\u2019\u00A0\u202F]*?)(?:[.,](\\d*))?\\s*([^\\d.,\\s]\\D*)$"));
    static const QRegularExpression separator(QStringLiteral("\\D"));
    const auto contentsMatch = size.match(contents.trimmed());
    const auto labelMatch = size.match(label);
    const auto numberIn = [](const auto& match) {
        return (match.captured(1).remove(separator) + '.' + match.captured(2)).toDouble();
    };
    // In "1,250m", the comma may separate decimals or thousands. In this case, only the digits are compared.
    const bool isUnclear = std::abs(contentsMatch.capturedLength(2) - labelMatch.capturedLength(2)) == 3;
    const auto digitsIn = [](const auto& match) {
        return QString(match.captured(1) + match.captured(2)).remove(separator);
    };
    const double rounding = std::pow(10, -std::min(contentsMatch.capturedLength(2), labelMatch.capturedLength(2))) / 2;
    return contents == label
        || (contentsMatch.hasMatch() && contentsMatch.captured(3) == labelMatch.captured(3)
            && ((isUnclear && digitsIn(contentsMatch) == digitsIn(labelMatch))
                || std::abs(numberIn(contentsMatch) - numberIn(labelMatch)) <= rounding));
}

// Whether the matrix only rotates and moves.
bool isRigid(const Matrix2D& m)
{
    constexpr double tolerance = 1e-6;
    return std::abs(m.m11 - m.m22) < tolerance && std::abs(m.m12 + m.m21) < tolerance
        && std::abs(m.determinant() - 1) < tolerance;
}

// Returns the dashes of a border by other software. Some programs only specify them in the appearance stream.
std::vector<double> dashesOf(const rudu::Annot& annotation)
{
    if (const std::vector<double> dashes = annotation.borderDashes(); !dashes.empty())
        return dashes;
    const rudu::ElementReader reader(annotation.appearance());
    const auto border = std::ranges::find_if(reader.elements(), &rudu::Element::isStroked);
    return border != reader.elements().end() ? border->state.dashes : std::vector<double>();
}

void drawDashed(rudu::Obj form, const std::vector<double>& dashes)
{
    QByteArray pattern;
    for (const double dash : dashes)
        pattern += QByteArray::number(std::clamp(dash, 0.0, 1000.0), 'f', 2) + ' ';
    if (!dashes.empty())
        form.setStreamData('[' + pattern + "] 0 d\n" + form.streamData());
}

// Returns the blend mode of the current appearance. A new appearance gets the same one, because other software
// highlights text with shapes that would hide it in the normal mode.
BlendMode2D blendModeOf(const rudu::Annot& annotation)
{
    const rudu::ElementReader reader(annotation.appearance());
    return reader.elements().empty() ? BlendMode2D::Normal : reader.elements().front().state.blendMode;
}

Rectangle2D boundsOnPage(const IPdfAppearance& appearance, const Matrix2D& placement)
{
    return appearance.bounds().transform(placement).bounds();
}

} // namespace

void PdfRuduMarkupBase::readInto(MarkupValues& values) const
{
    PdfRuduAnnotationBase::readInto(values);
    values.author = ruduAnnotation().title();
    values.opacity = Proportion::fromUnreliableValue(ruduAnnotation().opacity());
}

Matrix2D PdfRuduMarkupBase::placementIn(const AnnotationValues& values)
{
    return values.appearance ? values.appearance->matrix() : Matrix2D();
}

std::pair<Angle, Polygon2D> PdfRuduMarkupBase::rotatedBox(const Matrix2D& transformation) const
{
    const auto currentAppearance = appearance();
    const bool hasBox = currentAppearance && currentAppearance->bounds().hasDimensions();
    const Polygon2D quad = hasBox ? currentAppearance->bounds().transform(currentAppearance->matrix() * transformation)
                                  : bounds().transform(transformation);
    return {Angle::fromLine(quad.points()[0], quad.points()[1]), quad};
}

bool PdfRuduMarkupBase::isSheared(const Polygon2D& box)
{
    const auto& corners = box.points();
    const Point2D width = corners[1] - corners[0];
    const Point2D height = corners[3] - corners[0];
    return std::abs(width.dot(height)) > 1e-4 * width.length() * height.length();
}

bool PdfRuduMarkupBase::isImage() const
{
    const auto currentAppearance = appearance();
    return currentAppearance && currentAppearance->imageCount() > 0;
}

void PdfRuduMarkupBase::change(const Write& write, const Repaint& repaint)
{
    const DataAppearance::Ptr before = buildAppearance();
    keepOriginal(before);
    rewrite(write);
    const DataAppearance::Ptr now = buildAppearance();
    if (!looksLike(before, now))
        redraw(before, now, repaint);
    providePopup(); // after `redraw`, which may set the contents to a new label
}

void PdfRuduMarkupBase::rewrite(const Write& write)
{
    rudu::Annot annotation = ruduAnnotation();
    if (const rudu::Obj richText = annotation.obj().find("RC"))
        _richText = {contents(), richText};
    write(annotation);
    refreshAnnotationWrapper();
    if (_richText.second && contents() == _richText.first)
        annotation.obj().put("RC", _richText.second);
}

void PdfRuduMarkupBase::keepOriginal(const DataAppearance::Ptr& generatedAppearance)
{
    if (!_isOriginalShown)
        return;
    const rudu::Obj form = ruduAnnotation().appearance();
    std::erase_if(_originals, [&](const Original& original) { return original.form == form; });
    _originals.push_back({generatedAppearance, form, bounds()});
}

void PdfRuduMarkupBase::redraw(
    const DataAppearance::Ptr& before, const DataAppearance::Ptr& now, const Repaint& repaint)
{
    const auto original = std::ranges::find_if(
        _originals, [&](const Original& candidate) { return looksLike(candidate.generatedAppearance, now); });
    if (original == _originals.end() && _isOriginalShown && repaint)
        if (const rudu::Obj form = repaint(ruduAnnotation().appearance())) {
            show(form, bounds());
            return;
        }
    _isOriginalShown = original != _originals.end();
    if (_isOriginalShown)
        show(original->form, original->bounds);
    else
        draw(now);
    const QString label = labelOf(now);
    // A comment that the user has written is not replaced by the label.
    if (!label.isEmpty() && (contents().isEmpty() || isLabel(contents(), labelOf(before))))
        updateContents(label);
}

void PdfRuduMarkupBase::draw(const DataAppearance::Ptr& newAppearance)
{
    if (!newAppearance) {
        show({}, {});
        return;
    }
    preserveAppearanceStyle();
    if (const BlendMode2D mode = blendModeOf(ruduAnnotation()); mode != BlendMode2D::Normal)
        newAppearance->setBlendMode(mode);
    const rudu::Obj form = RuduExtensions::createAppearance(*ruduObject().document(), newAppearance);
    drawDashed(form, dashesOf(ruduAnnotation()));
    show(form, boundsOnPage(*newAppearance, newAppearance->matrix()));
    rudu::Annot(ruduAnnotation()).addInvisibleText();
}

void PdfRuduMarkupBase::show(const rudu::Obj& form, const Rectangle2D& bounds)
{
    rudu::Annot annotation = ruduAnnotation();
    if (form)
        annotation.setAppearance(form);
    else
        annotation.removeAppearance();
    updateBounds(bounds);
}

void PdfRuduMarkupBase::setPlacement(const Matrix2D& placement)
{
    const auto currentAppearance = appearance();
    const Rectangle2D bounds = boundsOnPage(*currentAppearance, placement);
    // The new bounds alone may be sufficient to move and scale the appearance. If the matrix has to change as well, the
    // appearance is copied, because other annotations may use the same one.
    const Matrix2D present = currentAppearance->matrix();
    const Matrix2D stretched = present * currentAppearance->bounds().computeTransformation(bounds, present);
    if (stretched.equalTo(placement, 1e-6)) {
        updateBounds(bounds);
        return;
    }
    rudu::Obj form = ruduObject().document()->copyObject(ruduAnnotation().appearance());
    // Removes rounding errors, so that an annotation that is rotated and rotated back is exactly upright again.
    const Matrix2D matrix = placement.round(6);
    form.put("Matrix", matrix);
    RuduExtensions::setRotation(ruduAnnotation(), matrix.rotation());
    show(form, bounds);
}

void PdfRuduMarkupBase::drawIfMissing()
{
    const DataAppearance::Ptr newAppearance = appearance() ? nullptr : buildAppearance();
    if (newAppearance && !newAppearance->isEmpty())
        draw(newAppearance);
}

void PdfRuduMarkupBase::providePopup()
{
    // Whether the contents are visible without a popup.
    const bool isShown = type() == PdfAnnotationType::Note || type() == PdfAnnotationType::FreeText;
    if (!isShown && !contents().isEmpty() && !isLabel(contents(), labelOf(buildAppearance())))
        rudu::Annot(ruduAnnotation()).providePopup();
}

void PdfRuduMarkupBase::transform(const Matrix2D& matrix)
{
    drawIfMissing();
    if (!appearance()) { // a note whose icon is drawn by the viewer, always upright
        const Rectangle2D box = bounds();
        updateBounds({box.center().transform(matrix), box.width() * matrix.scaleX(), box.height() * matrix.scaleY()});
        return;
    }
    const DataAppearance::Ptr before = buildAppearance();
    const Matrix2D target = placement() * matrix;
    const DataAppearance::Ptr now = isRigid(matrix) ? nullptr : buildAppearance(matrix);
    keepOriginal(before);
    transformPoints(matrix);
    if (now)
        redraw(before, now);
    else
        setPlacement(target);
}

void PdfRuduMarkupBase::update(const std::shared_ptr<DataPageElementBase>& element)
{
    const auto record = std::dynamic_pointer_cast<DataAnnotationBase>(element);
    Guard::isTrue(record && record->type() == type(),
        QStringLiteral("An annotation takes the values of one of its own kind."), "element");
    const auto write = [&](rudu::Annot& annotation) { RuduExtensions::updateAnnotation(annotation, *record); };
    const auto& recordAppearance = record->dataAppearance();
    const bool hasCustomAppearance =
        type() == PdfAnnotationType::Path || type() == PdfAnnotationType::Note || isImage();
    if (hasCustomAppearance && recordAppearance && !recordAppearance->isEmpty()) {
        rewrite(write);
        _isOriginalShown = false;
        show(RuduExtensions::createAppearance(*ruduObject().document(), recordAppearance), record->bounds());
        providePopup();
        return;
    }
    if (hasCustomAppearance && recordAppearance && appearance())
        setPlacement(recordAppearance->matrix());
    change(write);
}
