#pragma once

#include <presentation/pages/PageOptionsDelegates.h>
#include <presentation/Selection.h>
#include <presentation/ViewType.h>

// The form that turns some pages of the shown document by 90°. The two ends may stand in either order.
class RotatePageOptionsViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(Unknown, RotatePageOptions)
    SELECTION(RotationDirection, selectedRotation)
    PROPERTY(int, rotateFromPage, setRotateFromPage, 1)
    PROPERTY(int, rotateToPage, setRotateToPage, 1)
    PROPERTY(int, pageCount, setPageCount, 1)
    COMMAND(commandRotate, [this] { rotate(); })
    COMMAND(commandReset, [this] { reset(); }) // to the current page

public:
    RotatePageOptionsViewModel(IAppContext& context, const IRotatePageOptionsVMDelegate& delegate);

    // Another page is in view: a form that still names the one before means this one now.
    void followPage(int before, int now);

private:
    void reset();
    void rotate();

    IAppContext& _context;
    const IRotatePageOptionsVMDelegate& _delegate;
};
