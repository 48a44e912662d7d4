#pragma once

#include <document/IPdfAnnotation.h>

#include <QUuid>

// New style values for an annotation. Values that are not set stay unchanged. The annotation is identified by
// `annotation` or, if that is null, by page number and index.
struct IAnnotEditArgs {
    QUuid changeId = QUuid::createUuid();
    quint32 pageNumber;
    int index;
    std::shared_ptr<IPdfAnnotation> annotation; // preferred, because `index` may be outdated when the edit runs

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

// Return arguments without any changes yet, which identify the annotation by page number and index.
std::shared_ptr<PdfRectangleEditArgs> createEditArgs(const IPdfRectangle& annotation);
std::shared_ptr<PdfEllipseEditArgs> createEditArgs(const IPdfEllipse& annotation);
std::shared_ptr<PdfLineEditArgs> createEditArgs(const IPdfLine& annotation);
std::shared_ptr<PdfPolygonEditArgs> createEditArgs(const IPdfPolygon& annotation);
std::shared_ptr<PdfPathEditArgs> createEditArgs(const IPdfPath& annotation);
std::shared_ptr<PdfFreeTextEditArgs> createEditArgs(const IPdfFreeText& annotation);
