#pragma once

#include <framework/Task.h>

// Interface that the workspace implements for the view model of a document.
class IDocVMAppDelegate {
public:
    virtual ~IDocVMAppDelegate() = default;

    // Called when the page changes, or when only the two flags change.
    virtual void pageChanged(int page, bool canMovePageBack, bool canMovePageForward) = 0;
    virtual void scaleChanged(double scale) = 0;
    virtual void shareRequested() = 0;
    virtual Task<> print() = 0; // the task ends when printing has ended
};
