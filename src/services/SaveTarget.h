#pragma once

#include <framework/Steps.h>
#include <services/IFile.h>

// The save dialog makes the file that the user names. It goes when nothing is written into it after all.
inline Task<> removeIfEmpty(std::shared_ptr<IFile> target)
{
    const bool isEmpty = (co_await target->openRead())->size() == 0;
    if (isEmpty)
        co_await target->remove(true);
}

// Runs what writes into such a file.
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
