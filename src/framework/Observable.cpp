#include <framework/Observable.h>

void ObservableBase::writeFromMarkup(const QVariant& value) noexcept
{
    try {
        setVariant(value);
    } catch (...) {
        reportFailure(std::current_exception());
    }
}
