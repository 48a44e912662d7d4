#pragma once

#include <presentation/pages/NewPagesForm.h>
#include <presentation/pages/PageOptionsDelegates.h>

// The form for inserting new pages before or after a page of the document.
class InsertPageOptionsViewModel : public NewPagesForm {
    Q_OBJECT
    VIEW_MODEL(Unknown, InsertPageOptions)
    PROPERTY(int, insertPagePosition, setInsertPagePosition, 1)
    PROPERTY(int, pageCount, setPageCount, 1)
    COMMAND(commandInsert, [this] { insert(); })
    COMMAND(commandReset, [this] { reset(); }) // takes size and position from the current page

public:
    InsertPageOptionsViewModel(IAppContext& context, IInsertPageOptionsVMDelegate& delegate);

    // Called when the user goes from page `before` to page `now`. Updates the form if it still refers to the old page.
    void onCurrentPageChanged(int before, int now);

private:
    void reset();
    void insert();

    IInsertPageOptionsVMDelegate& _delegate;
};
