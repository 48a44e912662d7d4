#include <framework/Guard.h>
#include <framework/ModalService.h>

Task<> ModalService::enqueue(std::shared_ptr<IDialogOperation> operation)
{
    return run(std::move(operation), false);
}

Task<> ModalService::push(std::shared_ptr<IDialogOperation> operation)
{
    return run(std::move(operation), true);
}

Task<> ModalService::run(std::shared_ptr<IDialogOperation> operation, bool isInFront)
{
    const auto self = weak_from_this().lock();
    Guard::isNotNull(operation, "operation");
    co_await toUi();
    _operations.insert(isInFront ? _operations.begin() : _operations.end(), operation);
    showFirst();

    std::exception_ptr failure;
    try {
        co_await operation->task();
    } catch (...) {
        failure = std::current_exception();
    }
    // Removes the finished dialog even if others are in front of it. Otherwise, it would be shown again after them.
    std::erase(_operations, operation);
    showFirst();
    if (failure)
        std::rethrow_exception(failure);
}

void ModalService::showFirst()
{
    _current.set(_operations.empty() ? nullptr : _operations.front());
}
