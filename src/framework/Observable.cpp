#include <framework/Observable.h>

void ObservableBase::writeFromMarkup(const QVariant& value) noexcept
{
    runGuarded([&] { setVariant(value); });
}
