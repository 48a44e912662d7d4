#pragma once

#include <framework/Task.h>

// Something that the user is typing, and that belongs to a document though it is not there yet.
class IOpenEditor {
public:
    virtual ~IOpenEditor() = default;

    // Done when it is in the document. A failure leaves it open, with all that was typed.
    virtual Task<> commit() = 0;
    virtual Task<> store() = 0; // the same, but the user types on
};
