#include <context/documents/commands/FieldCommands.h>

#include <document/SearchQueries.h>

namespace {

bool isOn(const IPdfWidgetCheckBox& box)
{
    return box.isChecked();
}

bool isOn(const IPdfWidgetRadioButton& button)
{
    return button.isSelected();
}

} // namespace

template <class Toggle> void CommandUpdateToggle<Toggle>::apply(ICommandDelegate& document)
{
    const auto on = findOn(*document.getPdf());
    document.getPdf()->update(_field, _isOn);
    // A field that is still on after the update has the same name, but belongs to another group. This happens in forms
    // with unnamed fields. Such fields are ignored.
    const auto previouslyOn =
        std::ranges::find_if(on, [&](const auto& field) { return field == _field || !isOn(*field); });
    _previouslyOn = previouslyOn == on.end() ? nullptr : *previouslyOn;
}

template <class Toggle> void CommandUpdateToggle<Toggle>::applyInverse(ICommandDelegate& document)
{
    if (_previouslyOn)
        document.getPdf()->update(_previouslyOn, true);
    else
        document.getPdf()->update(_field, !_isOn);
}

template <class Toggle>
std::vector<std::shared_ptr<Toggle>> CommandUpdateToggle<Toggle>::findOn(IPdfDocument& pdf) const
{
    // Starts with the page of the field, because most groups are on one page, and searching all pages is slow. Searches
    // only that page for check boxes, because most have no group.
    auto pages = pdf.getPages();
    std::ranges::partition(pages, [&](const auto& page) { return page == _field->page(); });
    if (_field->type() == PdfAnnotationType::WidgetCheckBox)
        pages.resize(1);
    AnnotationSearchQuery query;
    query.isAny({_field->type()});
    std::vector<std::shared_ptr<Toggle>> on;
    for (auto page = pages.begin(); page != pages.end() && on.empty(); ++page)
        if ((*page)->hasAnnotations())
            for (const auto& annotation : (*page)->searchAnnotations(query))
                if (auto field = std::dynamic_pointer_cast<Toggle>(annotation);
                    field && isOn(*field) && field->name() == _field->name())
                    on.push_back(std::move(field));
    return on;
}

template class CommandUpdateToggle<IPdfWidgetCheckBox>;
template class CommandUpdateToggle<IPdfWidgetRadioButton>;
