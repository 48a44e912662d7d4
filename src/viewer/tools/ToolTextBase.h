#pragma once

#include <document/TextSelectionArgs.h>
#include <geometry/TextMarks.h>
#include <viewer/tools/ToolSingleLineBase.h>

class TextSelectionLayer;

// Base class of tools that are dragged over text. A drag covers single characters, or whole words while Shift or the
// barrel button is pressed. Unless a subclass overrides `submit`, the text is selected.
class ToolTextBase : public ToolSingleLineBase {
public:
    explicit ToolTextBase(IAppContext& context) : ToolSingleLineBase(context) { allowEraser = true; }

    bool processPointerMoved(const DocumentInput& move) override;

protected:
    using Selection = std::shared_ptr<const TextSelectionArgs>;
    using Layer = std::shared_ptr<TextSelectionLayer>;

    // Creates the graphic that marks the text during a drag. The eraser end of a pen uses the selection color instead.
    virtual std::shared_ptr<ITextBasedGraphic> createGraphic() const;
    // Called after a drag that covered some text. Implementations must remove the layer, immediately or later.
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
    // Start of the selection: `point1` for forward drags, `point2` for backward ones, so that both include the
    // character where the drag has started. Empty until the drag comes near some text.
    std::optional<Line2D> _start;
    Selection _selection;
};
