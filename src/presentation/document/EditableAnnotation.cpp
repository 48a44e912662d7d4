#include <presentation/document/EditableAnnotation.h>

struct EditableAnnotation::Kind {
    PdfAnnotationType type;
    const char* name;
    std::shared_ptr<IAnnotEditArgs> (*edit)(
        const IPdfAnnotation& annotation, std::optional<ColorComponents> color, std::optional<double> size);

    template <class T>
    static std::shared_ptr<IAnnotEditArgs> editAs(
        const IPdfAnnotation& annotation, std::optional<ColorComponents> color, std::optional<double> size)
    {
        const auto args = createEditArgs(dynamic_cast<const T&>(annotation));
        if constexpr (std::is_same_v<T, IPdfFreeText>) {
            args->foreground = color;
            args->fontSize = size;
        } else {
            args->color = color;
            if constexpr (!std::is_same_v<T, IPdfPath>)
                args->thickness = size;
        }
        return args;
    }
};

std::optional<EditableAnnotation> EditableAnnotation::create(const std::shared_ptr<IPdfElement>& element)
{
    static constexpr Kind kinds[] = {
        {PdfAnnotationType::Path, "PathMap", Kind::editAs<IPdfPath>},
        {PdfAnnotationType::Line, "LineMap", Kind::editAs<IPdfLine>},
        {PdfAnnotationType::Rectangle, "RectangleMap", Kind::editAs<IPdfRectangle>},
        {PdfAnnotationType::Polygon, "PolygonMap", Kind::editAs<IPdfPolygon>},
        {PdfAnnotationType::Ellipse, "EllipseMap", Kind::editAs<IPdfEllipse>},
        {PdfAnnotationType::FreeText, "FreeTextMap", Kind::editAs<IPdfFreeText>},
    };
    auto annotation = std::dynamic_pointer_cast<IPdfAnnotation>(element);
    const auto drawing = annotation ? annotation->appearance() : nullptr;
    if (!annotation || (drawing && drawing->imageCount() > 0)) // images have no color to change
        return {};
    const auto* const kind = std::ranges::find(kinds, annotation->type(), &Kind::type);
    return kind == std::end(kinds) ? std::nullopt : std::optional(EditableAnnotation(std::move(annotation), *kind));
}

const char* EditableAnnotation::name() const
{
    return _kind->name;
}

ColorComponents EditableAnnotation::color() const
{
    if (const auto* const text = dynamic_cast<const IPdfFreeText*>(_annotation.get()))
        return text->foreground();
    return dynamic_cast<const IPdfShape&>(*_annotation).strokeColor();
}

std::optional<double> EditableAnnotation::thickness() const
{
    const auto* const shape = dynamic_cast<const IPdfShape*>(_annotation.get());
    if (!shape || _annotation->type() == PdfAnnotationType::Path)
        return {};
    return shape->strokeThickness();
}

std::optional<double> EditableAnnotation::fontSize() const
{
    const auto* const text = dynamic_cast<const IPdfFreeText*>(_annotation.get());
    return text ? std::optional<double>(text->fontSize()) : std::nullopt;
}

EditableAnnotation::Args EditableAnnotation::withColor(ColorComponents color) const
{
    return edit(color.withAlpha(this->color().alpha()), {});
}

EditableAnnotation::Args EditableAnnotation::withOpacity(double opacity) const
{
    return edit(color().withOpacity(ProportionF(static_cast<float>(opacity))), {});
}

EditableAnnotation::Args EditableAnnotation::withSize(double size) const
{
    return edit({}, size);
}

// Creates the arguments for an edit. Leaves out values that are the same as before.
EditableAnnotation::Args EditableAnnotation::edit(
    std::optional<ColorComponents> color, std::optional<double> size) const
{
    constexpr double precision = 0.001;
    if (color == this->color())
        color.reset();
    const auto before = thickness() ? thickness() : fontSize();
    if (size && before && std::abs(*size - *before) < precision)
        size.reset();
    const auto args = _kind->edit(*_annotation, color, size);
    args->annotation = _annotation;
    return args;
}
