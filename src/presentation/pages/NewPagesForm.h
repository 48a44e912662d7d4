#pragma once

#include <document/PageStructureArgs.h>
#include <presentation/pages/PaperForm.h>

// What new pages are made of, and on which side of a page they go: the part that all forms for inserting pages share.
class NewPagesForm : public PaperForm {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to a view model.")
    PROPERTY(int, pagesToAdd, setPagesToAdd, 1) // of these, `maxPagesToAdd` at once
    Q_PROPERTY(int maxPagesToAdd READ maxPagesToAdd CONSTANT)
    SELECTION(BeforeOrAfter, selectedPlacement)
    SELECTION(PageOrientation, selectedOrientation)
    SELECTION(PaperSize, selectedPageSize) // upright

public:
    NewPagesForm(IAppContext& context, std::vector<PaperSize> pageSizes, const std::vector<ColorOption>& colors);

    static int maxPagesToAdd() { return 1000; }

    // One page like that one: its size is offered, too. An empty size leaves the orientation as it is.
    void startFrom(const PaperSize& neighbour);
    // The pages that are asked for; the first new one stands right before or after the neighbour.
    PagesAddArgs pagesBeside(int neighbour) const;

private:
    const std::vector<PaperSize> _pageSizes;
};
