#pragma once

#include <context/tools/Tool.h>
#include <document/SearchQueries.h>
#include <viewer/tools/ToolPathBase.h>

class DocumentViewerVectorLayer;

// Deletes whole annotations that the pointer's path touches: they are marked at once, and go together when the path
// ends, as one step of the history. Marks on text are left to the tools that made them.
class EraserTool : public ToolPathBase {
public:
    explicit EraserTool(IAppContext& context, std::shared_ptr<Tool> tool = nullptr);

    std::shared_ptr<Tool> tool; // its thickness is the eraser's diameter
    bool useRelativeRadius = true; // the thickness counts on the screen, not on the page
    ColorComponents color = 0x80608B8B;
    // What goes; `Unknown` stands for every kind.
    PdfAnnotationType targetType = PdfAnnotationType::Unknown;
    AnnotationSearchQuery::Predicate filter;

    bool isWriting() const override { return true; }

protected:
    void start(const PointerInput& first) override;
    void apply(std::span<const PointerInput> inputs) override;
    void end() override { reset(); }
    // A cancelled path deletes as well what it has marked.
    void reset() override;

private:
    struct Path;

    void showCircle(const Point2D& centre);

    std::shared_ptr<Path> _path;
    std::shared_ptr<DocumentViewerVectorLayer> _circle;
};
