#include <context/documents/commands/FieldCommands.h>

#include <document/SearchQueries.h>

void CommandUpdateRadioButton::apply(ICommandDelegate& document)
{
    const auto selected = findSelected(*document.getPdf());
    update(document, _radioButton, _isSelected);
    // Others with its name may be of another group: that of some forms is empty.
    const auto earlier = std::ranges::find_if(
        selected, [&](const auto& button) { return button == _radioButton || !button->isSelected(); });
    _earlier = earlier == selected.end() ? nullptr : *earlier;
}

void CommandUpdateRadioButton::applyInverse(ICommandDelegate& document)
{
    if (_earlier)
        update(document, _earlier, true);
    else
        update(document, _radioButton, !_isSelected);
}

void CommandUpdateRadioButton::update(
    ICommandDelegate& document, const std::shared_ptr<IPdfWidgetRadioButton>& radioButton, bool isSelected)
{
    document.getPdf()->update(radioButton, isSelected);
}

std::vector<std::shared_ptr<IPdfWidgetRadioButton>> CommandUpdateRadioButton::findSelected(IPdfDocument& pdf) const
{
    // Most groups stand on one page, and the others are slow to look through.
    auto pages = pdf.getPages();
    std::ranges::partition(pages, [&](const auto& page) { return page == _radioButton->page(); });
    AnnotationSearchQuery query;
    query.isAny({PdfAnnotationType::WidgetRadioButton});
    std::vector<std::shared_ptr<IPdfWidgetRadioButton>> selected;
    for (auto page = pages.begin(); page != pages.end() && selected.empty(); ++page)
        if ((*page)->hasAnnotations())
            for (const auto& annotation : (*page)->searchAnnotations(query))
                if (auto button = std::dynamic_pointer_cast<IPdfWidgetRadioButton>(annotation);
                    button && button->isSelected() && button->name() == _radioButton->name())
                    selected.push_back(std::move(button));
    return selected;
}
