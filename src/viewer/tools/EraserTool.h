#pragma once

#include <context/tools/Tool.h>
#include <document/SearchQueries.h>
#include <viewer/tools/ToolPathBase.h>

class DocumentViewerVectorLayer;

// Deletes the annotations that the pointer touches. They are marked immediately, and deleted together at the end of the
// gesture, as one undo step. Skips text markup such as highlights, which is erased by the tools that create it.
class EraserTool : public ToolPathBase {
public:
    explicit EraserTool(IAppContext& context, std::shared_ptr<Tool> tool = nullptr);

    std::shared_ptr<Tool> tool; // its thickness is the eraser's diameter
    bool useRelativeRadius = true; // the thickness is in device-independent pixels instead of page units
    ColorComponents color = 0x80608B8B;
    // Kind of annotation to delete; `Unknown` means all kinds.
    PdfAnnotationType targetType = PdfAnnotationType::Unknown;
    AnnotationSearchQuery::Predicate filter;

    bool isWriting() const override { return true; }

protected:
    void start(const PointerInput& first) override;
    void apply(std::span<const PointerInput> inputs) override;
    void end() override { reset(); }
    // Deletes the marked annotations, even if the gesture was canceled.
    void reset() override;

private:
    struct Gesture;

    void showCircle(const Point2D& centre);

    std::shared_ptr<Gesture> _gesture;
    std::shared_ptr<DocumentViewerVectorLayer> _circle;
};
