#pragma once

#include <framework/Errors.h>

#include <QMetaEnum>

// Whether this version of the program defines the enumeration value. Files of a later version may contain other values.
template <class T> bool isKnownValue(const T& value)
{
    if constexpr (std::is_enum_v<T>)
        return QMetaEnum::fromType<T>().valueToKey(static_cast<int>(value)) != nullptr;
    else
        return true;
}

template <class Enum> QString enumeratorName(Enum value)
{
    return QString::fromLatin1(QMetaEnum::fromType<Enum>().valueToKey(static_cast<int>(value)));
}

// Thrown when data was written by a later version of the program, and this version cannot read it.
class LaterVersionError : public FormatError {
public:
    using FormatError::FormatError;
};
