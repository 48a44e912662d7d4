#pragma once

#include <presentation/pages/PageOptionsDelegates.h>
#include <presentation/ViewType.h>

// The form that deletes some pages of the shown document. The two ends may stand in either order.
class DeletePageOptionsViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(Unknown, DeletePageOptions)
    PROPERTY(int, deleteFromPage, setDeleteFromPage, 1)
    PROPERTY(int, deleteToPage, setDeleteToPage, 1)
    PROPERTY(int, pageCount, setPageCount, 1)
    COMMAND(commandDelete, [this] { deletePages(); })
    COMMAND(commandReset, [this] { reset(); }) // to the current page

public:
    DeletePageOptionsViewModel(IAppContext& context, IDeletePageOptionsVMDelegate& delegate)
        : _context(context), _delegate(delegate)
    {
    }

    // Another page is in view: a form that still names the one before means this one now.
    void followPage(int before, int now);

private:
    void reset();
    void deletePages();
    Task<> askAndDelete();

    IAppContext& _context;
    IDeletePageOptionsVMDelegate& _delegate;
};
