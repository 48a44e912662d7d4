#pragma once

#include <document/TextSelectionArgs.h>
#include <geometry/TextMarks.h>
#include <viewer/tools/ToolSingleLineBase.h>

class TextSelectionLayer;

// A tool that is dragged over text, letter by letter, or by whole words when the drag is constrained. Unless a tool
// does something else with that text, it is selected.
class ToolTextBase : public ToolSingleLineBase {
public:
    explicit ToolTextBase(IAppContext& context) : ToolSingleLineBase(context) { allowEraser = true; }

    bool processPointerMoved(const DocumentInput& move) override;

protected:
    using Selection = std::shared_ptr<const TextSelectionArgs>;
    using Layer = std::shared_ptr<TextSelectionLayer>;

    // What is seen of the selection while it is being dragged; with the eraser end of a pen it is always the colour.
    virtual std::shared_ptr<ITextBasedGraphic> createGraphic() const;
    // The drag is over, with some text selected. Both are to take the layer away, now or later.
    virtual void submit(const Selection& selection, const Layer& layer);
    virtual void erase(const Selection& selection, const Layer& layer);
    void eraseMarks(const Selection& selection, const Layer& layer, std::vector<PdfAnnotationType> kinds);

private:
    std::optional<Line2D> findStart(const IPdfTextElement& text, const Line2D& drag) const;
    static Task<> eraseMarks(IAppContext& context, std::shared_ptr<ContextDoc> document, Selection selection,
        Layer layer, std::vector<PdfAnnotationType> kinds);
    void onDragStarted(const Point2D& start) override;
    void onDragUpdated(const Line2D& line, bool isConstrained) override;
    void onDragCompleted() override;
    void onDragCanceled() override;

    Layer _layer;
    std::optional<Line2D> _start; // all of the letter where one begins, either way; none until some text is meant
    Selection _selection;
};
