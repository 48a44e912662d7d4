#include <presentation/document/AnnotationMap.h>

struct AnnotationMap::Kind {
    const char* name;
    bool (*fits)(const IPdfAnnotation& annotation);
    Args (*edit)(const IPdfAnnotation& annotation, std::optional<ColorComponents> color, std::optional<double> size);

    template <class T> static constexpr Kind of(const char* name) { return {name, isA<T>, editAs<T>}; }

private:
    template <class T> static bool isA(const IPdfAnnotation& annotation)
    {
        return dynamic_cast<const T*>(&annotation) != nullptr;
    }
    template <class T>
    static Args editAs(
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

std::optional<AnnotationMap> AnnotationMap::create(const std::shared_ptr<IPdfElement>& element)
{
    static constexpr Kind kinds[] = {
        Kind::of<IPdfPath>("PathMap"),
        Kind::of<IPdfLine>("LineMap"),
        Kind::of<IPdfRectangle>("RectangleMap"),
        Kind::of<IPdfPolygon>("PolygonMap"),
        Kind::of<IPdfEllipse>("EllipseMap"),
        Kind::of<IPdfFreeText>("FreeTextMap"),
    };
    const auto annotation = std::dynamic_pointer_cast<IPdfAnnotation>(element);
    if (annotation)
        for (const Kind& kind : kinds)
            if (kind.fits(*annotation))
                return AnnotationMap(annotation, kind);
    return {};
}

const char* AnnotationMap::name() const
{
    return _kind->name;
}

ColorComponents AnnotationMap::color() const
{
    if (const auto* const text = dynamic_cast<const IPdfFreeText*>(_annotation.get()))
        return text->foreground();
    return dynamic_cast<const IPdfShape&>(*_annotation).strokeColor();
}

std::optional<double> AnnotationMap::thickness() const
{
    const auto* const shape = dynamic_cast<const IPdfShape*>(_annotation.get());
    if (!shape || _annotation->type() == PdfAnnotationType::Path)
        return {};
    return shape->strokeThickness();
}

std::optional<double> AnnotationMap::fontSize() const
{
    const auto* const text = dynamic_cast<const IPdfFreeText*>(_annotation.get());
    return text ? std::optional<double>(text->fontSize()) : std::nullopt;
}

AnnotationMap::Args AnnotationMap::withColor(ColorComponents color) const
{
    return edit(color.withAlpha(this->color().alpha()), {});
}

AnnotationMap::Args AnnotationMap::withOpacity(double opacity) const
{
    return edit(color().withOpacity(ProportionF(static_cast<float>(opacity))), {});
}

AnnotationMap::Args AnnotationMap::withSize(double size) const
{
    return edit({}, size);
}

// What stays as it is, is no change.
AnnotationMap::Args AnnotationMap::edit(std::optional<ColorComponents> color, std::optional<double> size) const
{
    constexpr double precision = 0.001;
    if (color == this->color())
        color.reset();
    const auto before = thickness() ? thickness() : fontSize();
    if (size && before && std::abs(*size - *before) < precision)
        size.reset();
    return _kind->edit(*_annotation, color, size);
}
