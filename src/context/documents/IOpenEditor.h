#pragma once

#include <framework/Task.h>

// Editor with text that the user is typing, and that is not in the document yet.
class IOpenEditor {
public:
    virtual ~IOpenEditor() = default;

    // Finishes when the text is in the document. On failure, the editor stays open and keeps the text.
    virtual Task<> commit() = 0;
    virtual Task<> store() = 0; // same as `commit`, but the user can continue typing
};
