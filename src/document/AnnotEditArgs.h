#pragma once

#include <document/IPdfAnnotation.h>

#include <QUuid>

// New looks for one annotation: the one that is named, or else the one at that place. A value that is absent stays as
// it is.
struct IAnnotEditArgs {
    QUuid changeId = QUuid::createUuid();
    quint32 pageNumber;
    int index;
    std::shared_ptr<IPdfAnnotation> annotation; // its place may change before it is its turn

    IAnnotEditArgs(quint32 pageNumber, int index) : pageNumber(pageNumber), index(index) { }
    virtual ~IAnnotEditArgs() = default;

    virtual bool hasChanges() const = 0;
};

struct StrokeEditArgs : IAnnotEditArgs {
    std::optional<ColorComponents> color;
    std::optional<double> thickness;

    using IAnnotEditArgs::IAnnotEditArgs;
    bool hasChanges() const override { return color || thickness; }
};

struct PdfRectangleEditArgs : StrokeEditArgs {
    using StrokeEditArgs::StrokeEditArgs;
};

struct PdfEllipseEditArgs : StrokeEditArgs {
    using StrokeEditArgs::StrokeEditArgs;
};

struct PdfLineEditArgs : StrokeEditArgs {
    using StrokeEditArgs::StrokeEditArgs;
};

struct PdfPolygonEditArgs : StrokeEditArgs {
    using StrokeEditArgs::StrokeEditArgs;
};

struct PdfPathEditArgs : IAnnotEditArgs {
    std::optional<ColorComponents> color;

    using IAnnotEditArgs::IAnnotEditArgs;
    bool hasChanges() const override { return color.has_value(); }
};

struct PdfFreeTextEditArgs : IAnnotEditArgs {
    std::optional<ColorComponents> foreground;
    std::optional<double> fontSize;

    using IAnnotEditArgs::IAnnotEditArgs;
    bool hasChanges() const override { return foreground || fontSize; }
};

// Arguments for that annotation, without changes yet.
std::shared_ptr<PdfRectangleEditArgs> createEditArgs(const IPdfRectangle& annotation);
std::shared_ptr<PdfEllipseEditArgs> createEditArgs(const IPdfEllipse& annotation);
std::shared_ptr<PdfLineEditArgs> createEditArgs(const IPdfLine& annotation);
std::shared_ptr<PdfPolygonEditArgs> createEditArgs(const IPdfPolygon& annotation);
std::shared_ptr<PdfPathEditArgs> createEditArgs(const IPdfPath& annotation);
std::shared_ptr<PdfFreeTextEditArgs> createEditArgs(const IPdfFreeText& annotation);
