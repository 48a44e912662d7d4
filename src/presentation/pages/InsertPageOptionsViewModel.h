#pragma once

#include <presentation/pages/NewPagesForm.h>
#include <presentation/pages/PageOptionsDelegates.h>

// The form that inserts new pages beside one of the shown document.
class InsertPageOptionsViewModel : public NewPagesForm {
    Q_OBJECT
    VIEW_MODEL(Unknown, InsertPageOptions)
    PROPERTY(int, insertPagePosition, setInsertPagePosition, 1)
    PROPERTY(int, pageCount, setPageCount, 1)
    COMMAND(commandInsert, [this] { insert(); })
    COMMAND(commandReset, [this] { reset(); }) // as the current page is, and beside it

public:
    InsertPageOptionsViewModel(IAppContext& context, IInsertPageOptionsVMDelegate& delegate);

    // Another page is in view: a form that still names the one before means this one now.
    void followPage(int before, int now);

private:
    void reset();
    void insert();

    IInsertPageOptionsVMDelegate& _delegate;
};
