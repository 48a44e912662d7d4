#include <geometry/IVectorElement2D.h>

#include <geometry/FrameworkSettings.h>

void VectorElementBase2D::setMiterLimit(UDouble limit)
{
    Guard::isGreaterThanOrEqualTo<double>(limit, 1, "MiterLimit");
    _miterLimit = limit;
}

Path2D Path2D::clone(const Matrix2D& matrix) const
{
    Path2D copy = *this;
    copy.data = data.clone(matrix);
    return copy;
}

Rectangle2D Path2D::computeBounds() const
{
    return FrameworkSettings::canvas().computeBounds(*this);
}

QString Text2D::text() const
{
    QString text;
    for (const TextRun2D& run : runs)
        text += run.text;
    return text;
}

void Text2D::setText(const QString& text)
{
    runs.clear();
    if (!text.isNull())
        runs.push_back({text, {}});
}

Text2D Text2D::clone(const Matrix2D& matrix) const
{
    Text2D copy = *this;
    copy.transform = transform * matrix;
    return copy;
}

Rectangle2D Text2D::computeBounds() const
{
    return FrameworkSettings::canvas().computeBounds(*this);
}

const VectorElementBase2D* IVectorElement2D::operator->() const
{
    return std::visit([](const VectorElementBase2D& element) { return &element; }, *this);
}

IVectorElement2D IVectorElement2D::clone(const Matrix2D& matrix) const
{
    return std::visit([&](const auto& element) -> IVectorElement2D { return element.clone(matrix); }, *this);
}

Rectangle2D IVectorElement2D::computeBounds() const
{
    return std::visit([](const auto& element) { return element.computeBounds(); }, *this);
}
