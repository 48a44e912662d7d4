#pragma once

#include <context/tools/Tool.h>
#include <document/DataTextReviews.h>
#include <viewer/tools/ToolTextBase.h>

// Base class of tools that mark the text under a drag. The eraser end of a pen removes marks of the same kind from the
// text.
class ToolTextReviewBase : public ToolTextBase {
public:
    ToolTextReviewBase(IAppContext& context, std::shared_ptr<Tool> tool) : ToolTextBase(context), _tool(std::move(tool))
    {
    }

protected:
    // Creates the annotation, and sets the properties that only this type of annotation has, such as the line
    // thickness. The values come from `graphic`.
    virtual std::shared_ptr<DataTextReviewBase> createRecord(const ITextBasedGraphic& graphic) const = 0;

    const Tool& tool() const { return *_tool; }

private:
    void submit(const Selection& selection, const Layer& layer) override;
    void erase(const Selection& selection, const Layer& layer) override;

    std::shared_ptr<Tool> _tool;
};

class TextHighlightTool : public ToolTextReviewBase {
public:
    using ToolTextReviewBase::ToolTextReviewBase;

private:
    std::shared_ptr<ITextBasedGraphic> createGraphic() const override;
    std::shared_ptr<DataTextReviewBase> createRecord(const ITextBasedGraphic& graphic) const override;
};

// Underlines or strikes out each line of the text.
template <class Record, class Graphic> class TextLineTool : public ToolTextReviewBase {
public:
    using ToolTextReviewBase::ToolTextReviewBase;

private:
    std::shared_ptr<ITextBasedGraphic> createGraphic() const override
    {
        auto graphic = std::make_shared<Graphic>();
        graphic->color = tool().colorWithOpacity();
        graphic->thickness = std::max<float>(tool().thickness.value(), 1);
        return graphic;
    }
    std::shared_ptr<DataTextReviewBase> createRecord(const ITextBasedGraphic& graphic) const override
    {
        auto record = std::make_shared<Record>();
        record->setStrokeThickness(static_cast<const Graphic&>(graphic).thickness);
        return record;
    }
};

using TextUnderlineTool = TextLineTool<DataTextUnderline, TextUnderline>;
using TextStrikeoutTool = TextLineTool<DataTextStrikeout, TextStrikeout>;
using TextSquigglyTool = TextLineTool<DataTextSquiggly, TextSquiggles>;

// Removes marks of every kind from the text under a drag.
class TextReviewRemoveTool : public ToolTextBase {
public:
    using ToolTextBase::ToolTextBase;

private:
    bool isEraser() const override { return true; }
    void erase(const Selection& selection, const Layer& layer) override;
};
