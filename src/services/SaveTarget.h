#pragma once

#include <framework/Steps.h>
#include <services/IFile.h>

// Removes the file if nothing was written to it, because save dialogs create an empty file.
inline Task<> removeIfEmpty(std::shared_ptr<IFile> target)
{
    const bool isEmpty = (co_await target->openRead())->size() == 0;
    if (isEmpty)
        co_await target->remove(true);
}

// Calls `write`. If that fails, and the file is still empty, removes the file.
inline Task<> writeOrRemove(std::shared_ptr<IFile> target, std::function<Task<>()> write)
{
    std::exception_ptr failure;
    try {
        co_await write();
        co_return;
    } catch (...) {
        failure = std::current_exception();
    }
    co_await withLoggedFailure(removeIfEmpty(target));
    std::rethrow_exception(failure);
}
