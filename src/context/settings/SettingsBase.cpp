#include <context/settings/SettingsBase.h>

SettingsStore& SettingsBase::store(bool localOnly)
{
    return localOnly || !getValue(useRoamingKey, true, true) ? *_local : *_roaming;
}

void SettingsBase::checkStores() const
{
    for (const auto& store : {_local, _roaming})
        if (store->readFailure())
            std::rethrow_exception(store->readFailure());
}

void SettingsBase::forget(const char* key)
{
    _local->remove(makeKey(key));
    _roaming->remove(makeKey(key));
}

Task<> SettingsBase::save()
{
    return all({_local->save(), _roaming->save()});
}
