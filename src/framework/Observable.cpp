#include <framework/Observable.h>

void ObservableBase::setFromQml(const QVariant& value) noexcept
{
    runGuarded([&] { setVariant(value); });
}
