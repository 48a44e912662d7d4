#pragma once

#include <framework/Task.h>

// What a document's view model tells and asks the workspace.
class IDocVMAppDelegate {
public:
    virtual ~IDocVMAppDelegate() = default;

    // The page, or only whether there is a way back or forward.
    virtual void pageChanged(int page, bool canMovePageBack, bool canMovePageForward) = 0;
    virtual void scaleChanged(double scale) = 0;
    virtual void shareRequested() = 0;
    virtual Task<> print() = 0; // done when printing has ended
};
