#include <presentation/dialogs/DialogViewModelBase.h>

#include <QMetaProperty>

void DialogViewModelBase::submit()
{
    disableCommands();
    _end.complete();
}

void DialogViewModelBase::cancel()
{
    disableCommands();
    _end.cancel();
}

void DialogViewModelBase::fail(const std::exception_ptr& failure)
{
    disableCommands();
    _end.fail(failure);
}

void DialogViewModelBase::disableCommands()
{
    const auto& type = *metaObject();
    for (int i = 0; i < type.propertyCount(); ++i)
        if (auto* const command = type.property(i).read(this).value<ICommand*>())
            command->setIsEnabled(false);
}
