#pragma once

#include <framework/Errors.h>

#include <QMetaEnum>

// False for the number of an enumeration that this version has no name for: files can come from a later one.
template <class T> bool isKnownValue(const T& value)
{
    if constexpr (std::is_enum_v<T>)
        return QMetaEnum::fromType<T>().valueToKey(static_cast<int>(value)) != nullptr;
    else
        return true;
}

// As the source calls it.
template <class Enum> QString nameInCode(Enum value)
{
    return QString::fromLatin1(QMetaEnum::fromType<Enum>().valueToKey(static_cast<int>(value)));
}

// A record that only a later version can use.
class LaterVersionError : public FormatError {
public:
    using FormatError::FormatError;
};
