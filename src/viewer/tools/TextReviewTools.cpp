#include <viewer/tools/TextReviewTools.h>

#include <context/documents/ContextDoc.h>
#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/selection/TextSelectionLayer.h>

void ToolTextReviewBase::submit(const Selection& selection, const Layer& layer)
{
    const auto record = createRecord(layer->graphic());
    record->setPage(page()->page());
    record->setColor(tool().colorWithOpacity());
    record->setRegions(selection->regions());
    record->setBounds(layer->bounds().unite(selection->bounds()));
    const bool isCommented = context().settings().autoCommentTextReview.value();
    addAnnotation(document(), layer, record->id(), [record, selection, isCommented] {
        if (isCommented)
            record->setContents(selection->toString());
        return record;
    }).forget();
}

void ToolTextReviewBase::erase(const Selection& selection, const Layer& layer)
{
    eraseMarks(selection, layer, {createRecord(*createGraphic())->type()});
}

std::shared_ptr<ITextBasedGraphic> TextHighlightTool::createGraphic() const
{
    auto graphic = std::make_shared<TextHighlight>();
    graphic->color = tool().colorWithOpacity();
    graphic->blendMode = BlendMode2D::Multiply;
    return graphic;
}

std::shared_ptr<DataTextReviewBase> TextHighlightTool::createRecord(const ITextBasedGraphic&) const
{
    return std::make_shared<DataTextHighlight>();
}

void TextReviewRemoveTool::erase(const Selection& selection, const Layer& layer)
{
    using enum PdfAnnotationType;
    eraseMarks(selection, layer, {TextHighlight, TextUnderline, TextStrikeout, TextSquiggly});
}
