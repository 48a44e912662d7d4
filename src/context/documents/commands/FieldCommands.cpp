#include <context/documents/commands/FieldCommands.h>

#include <document/SearchQueries.h>

void CommandUpdateRadioButton::apply(ICommandDelegate& document)
{
    _earlier = findSelected(*document.getPdf());
    update(document, _radioButton, _isSelected);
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

std::shared_ptr<IPdfWidgetRadioButton> CommandUpdateRadioButton::findSelected(IPdfDocument& pdf) const
{
    // Most groups stand on one page, and the others are slow to look through.
    auto pages = pdf.getPages();
    std::ranges::partition(pages, [&](const auto& page) { return page == _radioButton->page(); });
    AnnotationSearchQuery query;
    query.isAny({PdfAnnotationType::WidgetRadioButton});
    for (const auto& page : pages)
        if (page->hasAnnotations())
            for (const auto& annotation : page->searchAnnotations(query))
                if (const auto button = std::dynamic_pointer_cast<IPdfWidgetRadioButton>(annotation);
                    button && button->isSelected() && button->name() == _radioButton->name())
                    return button;
    return nullptr;
}
