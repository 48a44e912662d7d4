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

constexpr double smallestMove = 0.01; // in points; smaller differences may be rounding errors in the file

std::vector<Point2D> pointsOnPage(const Path2D& path, const Matrix2D& placement)
{
    std::vector<Point2D> points;
    for (const PathFigure2D& figure : path.data.figures)
        for (const Point2D& point : figure.getVertices())
            points.push_back(point.transform(path.transform * placement));
    return points;
}

bool isSamePlace(const Point2D& a, const Point2D& b)
{
    return a.equalTo(b, smallestMove);
}

// Whether there is no visible difference between two appearances.
bool looksLike(const DataAppearance::Ptr& a, const DataAppearance::Ptr& b)
{
    if (!a || !b)
        return a == b;
    const auto isSamePath = [&](const Path2D& p, const Path2D& q) {
        return p.stroke == q.stroke && p.fill == q.fill && std::abs(p.strokeThickness - q.strokeThickness) < 0.0005
            && std::ranges::equal(pointsOnPage(p, a->matrix()), pointsOnPage(q, b->matrix()), isSamePlace);
    };
    const auto isSameText = [&](const Text2D& p, const Text2D& q) {
        return p.text() == q.text() && p.fill == q.fill && std::abs(p.fontSize - q.fontSize) < smallestMove
            && isSamePlace(
                Point2D().transform(p.transform * a->matrix()), Point2D().transform(q.transform * b->matrix()));
    };
    const auto corners = [](const DataAppearance& drawing) {
        return drawing.bounds().transform(drawing.matrix()).points(); // compared, because text may not fill its box
    };
    return std::ranges::equal(corners(*a), corners(*b), isSamePlace)
        && std::ranges::equal(a->paths(), b->paths(), isSamePath)
        && std::ranges::equal(a->text(), b->text(), isSameText);
}

// Returns the label of a measured shape, which is also written to its contents.
QString labelOf(const DataAppearance::Ptr& drawing)
{
    const auto texts = drawing ? drawing->text() : std::vector<Text2D>();
    return texts.size() == 1 ? texts.front().text() : QString();
}

// Whether the contents are the label of a measurement, and not a comment. Other software may format it differently,
// such as "1250.00 m" instead of "1.250,0m".
bool isLabel(const QString& contents, const QString& label)
{
    static const QRegularExpression size(
        QStringLiteral("^(\\d[\\d.,\u2019\u00A0\u202F]*?)(?:[.,](\\d*))?\\s*([^\\d.,\\s]\\D*)$"));
    static const QRegularExpression separator(QStringLiteral("\\D"));
    const auto said = size.match(contents.trimmed());
    const auto measured = size.match(label);
    const auto numberIn = [](const auto& match) {
        return (match.captured(1).remove(separator) + '.' + match.captured(2)).toDouble();
    };
    // In "1,250m", the comma may separate decimals or thousands. In this case, only the digits are compared.
    const bool isUnclear = std::abs(said.capturedLength(2) - measured.capturedLength(2)) == 3;
    const auto digitsIn = [](const auto& match) {
        return QString(match.captured(1) + match.captured(2)).remove(separator);
    };
    const double rounding = std::pow(10, -std::min(said.capturedLength(2), measured.capturedLength(2))) / 2;
    return contents == label
        || (said.hasMatch() && said.captured(3) == measured.captured(3)
            && ((isUnclear && digitsIn(said) == digitsIn(measured))
                || std::abs(numberIn(said) - numberIn(measured)) <= rounding));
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
    const rudu::ElementReader drawing(annotation.appearance());
    const auto border = std::ranges::find_if(drawing.elements(), &rudu::Element::isStroked);
    return border != drawing.elements().end() ? border->state.dashes : std::vector<double>();
}

void drawDashed(rudu::Obj form, const std::vector<double>& dashes)
{
    QByteArray pattern;
    for (const double dash : dashes)
        pattern += QByteArray::number(std::clamp(dash, 0.0, 1000.0), 'f', 2) + ' ';
    if (!dashes.empty())
        form.setStreamData('[' + pattern + "] 0 d\n" + form.streamData());
}

// Returns the blend mode of the appearance, which has to be preserved: other software highlights areas with shapes that
// let the text show through.
BlendMode2D blendModeOf(const rudu::Annot& annotation)
{
    const rudu::ElementReader drawing(annotation.appearance());
    return drawing.elements().empty() ? BlendMode2D::Normal : drawing.elements().front().state.blendMode;
}

Rectangle2D boundsOnPage(const IPdfAppearance& drawing, const Matrix2D& placement)
{
    return drawing.bounds().transform(placement).bounds();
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

std::pair<Angle, Polygon2D> PdfRuduMarkupBase::turnedBox(const Matrix2D& transformation) const
{
    const auto drawing = appearance();
    const bool hasBox = drawing && drawing->bounds().hasDimensions();
    const Polygon2D quad =
        hasBox ? drawing->bounds().transform(drawing->matrix() * transformation) : bounds().transform(transformation);
    return {Angle::fromLine(quad.points()[0], quad.points()[1]), quad};
}

bool PdfRuduMarkupBase::isSlanted(const Polygon2D& box)
{
    const auto& corners = box.points();
    const Point2D width = corners[1] - corners[0];
    const Point2D height = corners[3] - corners[0];
    return std::abs(width.dot(height)) > 1e-4 * width.length() * height.length();
}

bool PdfRuduMarkupBase::isPicture() const
{
    const auto drawing = appearance();
    return drawing && drawing->imageCount() > 0;
}

void PdfRuduMarkupBase::change(const Write& write, const Repaint& repaint)
{
    const DataAppearance::Ptr before = buildAppearance();
    keep(before);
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

void PdfRuduMarkupBase::keep(const DataAppearance::Ptr& likeness)
{
    if (!_isKeptShown)
        return;
    const rudu::Obj form = ruduAnnotation().appearance();
    std::erase_if(_kept, [&](const Drawing& drawing) { return drawing.form == form; });
    _kept.push_back({likeness, form, bounds()});
}

void PdfRuduMarkupBase::redraw(
    const DataAppearance::Ptr& before, const DataAppearance::Ptr& now, const Repaint& repaint)
{
    const auto kept =
        std::ranges::find_if(_kept, [&](const Drawing& drawing) { return looksLike(drawing.likeness, now); });
    if (kept == _kept.end() && _isKeptShown && repaint)
        if (const rudu::Obj form = repaint(ruduAnnotation().appearance())) {
            show(form, bounds());
            return;
        }
    _isKeptShown = kept != _kept.end();
    if (_isKeptShown)
        show(kept->form, kept->bounds);
    else
        draw(now);
    const QString label = labelOf(now);
    if (!label.isEmpty() && (contents().isEmpty() || isLabel(contents(), labelOf(before)))) // keeps comments
        updateContents(label);
}

void PdfRuduMarkupBase::draw(const DataAppearance::Ptr& drawing)
{
    if (!drawing) {
        show({}, {});
        return;
    }
    leaveDrawing();
    if (const BlendMode2D mode = blendModeOf(ruduAnnotation()); mode != BlendMode2D::Normal)
        drawing->setBlendMode(mode);
    const rudu::Obj form = RuduExtensions::createAppearance(*ruduObject().document(), drawing);
    drawDashed(form, dashesOf(ruduAnnotation()));
    show(form, boundsOnPage(*drawing, drawing->matrix()));
    rudu::Annot(ruduAnnotation()).addWordsBehindShapes();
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

void PdfRuduMarkupBase::place(const Matrix2D& placement)
{
    const auto drawing = appearance();
    const Rectangle2D bounds = boundsOnPage(*drawing, placement);
    // The new bounds alone may be sufficient to move and scale the appearance. If the matrix has to change as well, the
    // appearance is copied, because other annotations may use the same one.
    const Matrix2D present = drawing->matrix();
    const Matrix2D stretched = present * drawing->bounds().computeTransformation(bounds, present);
    if (stretched.equalTo(placement, 1e-6)) {
        updateBounds(bounds);
        return;
    }
    rudu::Obj form = ruduObject().document()->copyObject(ruduAnnotation().appearance());
    const Matrix2D matrix = placement.round(6); // removes rounding errors, so that rotating it back makes it upright
    form.put("Matrix", matrix);
    RuduExtensions::setRotation(ruduAnnotation(), matrix.rotation());
    show(form, bounds);
}

void PdfRuduMarkupBase::drawIfMissing()
{
    const DataAppearance::Ptr drawing = appearance() ? nullptr : buildAppearance();
    if (drawing && !drawing->isEmpty())
        draw(drawing);
}

void PdfRuduMarkupBase::providePopup()
{
    const bool isShown = type() == PdfAnnotationType::Note || type() == PdfAnnotationType::FreeText; // without a popup
    if (!isShown && !contents().isEmpty() && !isLabel(contents(), labelOf(buildAppearance())))
        rudu::Annot(ruduAnnotation()).providePopup();
}

void PdfRuduMarkupBase::transform(const Matrix2D& matrix)
{
    drawIfMissing();
    if (!appearance()) { // viewers draw the icons of notes, and keep them upright
        const Rectangle2D box = bounds();
        updateBounds({box.center().transform(matrix), box.width() * matrix.scaleX(), box.height() * matrix.scaleY()});
        return;
    }
    const DataAppearance::Ptr before = buildAppearance();
    const Matrix2D target = placement() * matrix;
    const DataAppearance::Ptr now = isRigid(matrix) ? nullptr : buildAppearance(matrix);
    keep(before);
    transformPoints(matrix);
    if (now)
        redraw(before, now);
    else
        place(target);
}

void PdfRuduMarkupBase::update(const std::shared_ptr<DataPageElementBase>& element)
{
    const auto record = std::dynamic_pointer_cast<DataAnnotationBase>(element);
    Guard::isTrue(record && record->type() == type(),
        QStringLiteral("An annotation takes the values of one of its own kind."), "element");
    const auto write = [&](rudu::Annot& annotation) { RuduExtensions::updateAnnotation(annotation, *record); };
    const auto& drawing = record->dataAppearance();
    const bool isFreelyDrawn = type() == PdfAnnotationType::Path || type() == PdfAnnotationType::Note || isPicture();
    if (isFreelyDrawn && drawing && !drawing->isEmpty()) {
        rewrite(write);
        _isKeptShown = false;
        show(RuduExtensions::createAppearance(*ruduObject().document(), drawing), record->bounds());
        providePopup();
        return;
    }
    if (isFreelyDrawn && drawing && appearance())
        place(drawing->matrix());
    change(write);
}
