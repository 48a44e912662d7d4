#pragma once

#include <presentation/ViewType.h>

// The panel for navigating in a document. It shows either the text search, the list of markup, or the bookmarks.
class DocNavigationVM : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(DocumentNavigation, Navigation)
    Q_PROPERTY(SingleSelectBase* parts READ partsInQml CONSTANT)

public:
    using Part = std::shared_ptr<IViewModelPart>;
    enum PartIndex { Search = 0, MarkupHistory = 1, Bookmarks = 2 };
    Q_ENUM(PartIndex)

    DocNavigationVM(Part search, Part markupHistory, Part bookmarks) : _parts{search, markupHistory, bookmarks} { }

    int firstPart = Search; // selected on activation, unless another part is selected already

    const std::shared_ptr<DependentCollectionSingleSelect<DocNavigationVM, IViewModelPart>> parts =
        createCollectionSingleSelect(this);

private:
    Task<> onInitialize() override { return parts->add(_parts); }
    Task<> onActivate() override
    {
        if (parts->selectedIndex.value() < 0)
            parts->selectedIndex.set(firstPart);
        return completedTask();
    }
    SingleSelectBase* partsInQml() const { return parts.get(); }

    const std::vector<Part> _parts;
};
