#pragma once

#include <document/PageStructureArgs.h>
#include <presentation/pages/PaperForm.h>

// The fields of a form for inserting pages: number, look and size of the pages, and whether they are inserted before or
// after a given page.
class NewPagesForm : public PaperForm {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to a view model.")
    PROPERTY(int, pagesToAdd, setPagesToAdd, 1) // at most `maxPagesToAdd`
    Q_PROPERTY(int maxPagesToAdd READ maxPagesToAdd CONSTANT)
    SELECTION(BeforeOrAfter, selectedPlacement)
    SELECTION(PageOrientation, selectedOrientation)
    SELECTION(PaperSize, selectedPageSize) // in portrait orientation

public:
    NewPagesForm(IAppContext& context, std::vector<PaperSize> pageSizes, const std::vector<ColorOption>& colors);

    static int maxPagesToAdd() { return 1000; }

    // Resets the form to one page with the size and the orientation of `neighbour`. Adds that size to the options if it
    // is missing. If `neighbour` is empty, selects the first size, and keeps the orientation.
    void resetTo(const PaperSize& neighbour);
    // Returns the arguments for creating the pages directly before or after the page `neighbour`.
    PagesAddArgs createPagesArgs(int neighbour) const;

private:
    const std::vector<PaperSize> _pageSizes;
};
