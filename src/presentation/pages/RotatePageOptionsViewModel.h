#pragma once

#include <presentation/pages/PageOptionsDelegates.h>
#include <presentation/Selection.h>
#include <presentation/ViewType.h>

// The form for rotating a range of pages by 90°. The user may enter the lower or the higher page number first.
class RotatePageOptionsViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(Unknown, RotatePageOptions)
    SELECTION(RotationDirection, selectedRotation)
    PROPERTY(int, rotateFromPage, setRotateFromPage, 1)
    PROPERTY(int, rotateToPage, setRotateToPage, 1)
    PROPERTY(int, pageCount, setPageCount, 1)
    COMMAND(commandRotate, [this] { rotate(); })
    COMMAND(commandReset, [this] { reset(); }) // selects the current page

public:
    RotatePageOptionsViewModel(IAppContext& context, const IRotatePageOptionsVMDelegate& delegate);

    // Called when the user goes from page `before` to page `now`. Updates the form if it still refers to the old page.
    void onCurrentPageChanged(int before, int now);

private:
    void reset();
    void rotate();

    IAppContext& _context;
    const IRotatePageOptionsVMDelegate& _delegate;
};
