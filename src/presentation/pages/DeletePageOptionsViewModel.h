#pragma once

#include <presentation/pages/PageOptionsDelegates.h>
#include <presentation/ViewType.h>

// The form for deleting a range of pages. The user may enter the lower or the higher page number first.
class DeletePageOptionsViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(Unknown, DeletePageOptions)
    PROPERTY(int, deleteFromPage, setDeleteFromPage, 1)
    PROPERTY(int, deleteToPage, setDeleteToPage, 1)
    PROPERTY(int, pageCount, setPageCount, 1)
    COMMAND(commandDelete, [this] { deletePages(); })
    COMMAND(commandReset, [this] { reset(); }) // selects the current page

public:
    DeletePageOptionsViewModel(IAppContext& context, IDeletePageOptionsVMDelegate& delegate)
        : _context(context), _delegate(delegate)
    {
    }

    // Called when the user goes from page `before` to page `now`. Updates the form if it still refers to the old page.
    void onCurrentPageChanged(int before, int now);

private:
    void reset();
    void deletePages();
    Task<> askAndDelete();

    IAppContext& _context;
    IDeletePageOptionsVMDelegate& _delegate;
};
