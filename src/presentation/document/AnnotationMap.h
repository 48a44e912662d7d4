#pragma once

#include <document/AnnotEditArgs.h>

// One annotation as the panels see it that change its colours and sizes, whatever kind it is.
class AnnotationMap {
public:
    // Nothing for kinds that cannot be changed so.
    static std::optional<AnnotationMap> create(const std::shared_ptr<IPdfElement>& element);

    IPdfAnnotation& annotation() const { return *_annotation; }
    const char* name() const; // in usage events
    ColorComponents color() const;
    std::optional<double> thickness() const; // ink has none: its width is drawn
    std::optional<double> fontSize() const;

    using Args = std::shared_ptr<const IAnnotEditArgs>;
    Args withColor(ColorComponents color) const; // keeps its opacity
    Args withOpacity(double opacity) const;
    Args withSize(double size) const; // the thickness, or the font size

private:
    struct Kind;

    AnnotationMap(std::shared_ptr<IPdfAnnotation> annotation, const Kind& kind)
        : _annotation(std::move(annotation)), _kind(&kind)
    {
    }
    Args edit(std::optional<ColorComponents> color, std::optional<double> size) const;

    std::shared_ptr<IPdfAnnotation> _annotation;
    const Kind* _kind;
};
