#pragma once

#include <document/AnnotEditArgs.h>

// Gives the panels that edit colors and sizes uniform access to annotations of different types.
class EditableAnnotation {
public:
    // Returns nothing if the color and size of the element cannot be changed.
    static std::optional<EditableAnnotation> create(const std::shared_ptr<IPdfElement>& element);

    IPdfAnnotation& annotation() const { return *_annotation; }
    const char* name() const; // for analytics events
    ColorComponents color() const;
    std::optional<double> thickness() const; // no value for text, or for ink, whose thickness cannot be changed
    std::optional<double> fontSize() const;

    using Args = std::shared_ptr<const IAnnotEditArgs>;
    Args withColor(ColorComponents color) const; // keeps the opacity of the annotation
    Args withOpacity(double opacity) const;
    Args withSize(double size) const; // sets the font size of a text, and the thickness of other annotations

private:
    struct Kind;

    EditableAnnotation(std::shared_ptr<IPdfAnnotation> annotation, const Kind& kind)
        : _annotation(std::move(annotation)), _kind(&kind)
    {
    }
    Args edit(std::optional<ColorComponents> color, std::optional<double> size) const;

    std::shared_ptr<IPdfAnnotation> _annotation;
    const Kind* _kind;
};
