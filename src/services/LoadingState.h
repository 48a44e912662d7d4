#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// State of a background operation.
namespace LoadingStates {
Q_NAMESPACE
QML_NAMED_ELEMENT(LoadingState)
enum class LoadingState { Idle = 0, Empty = 1, Loading = 2, LoadFailed = 3, LoadSuccessful = 4 };
Q_ENUM_NS(LoadingState)
} // namespace LoadingStates
using LoadingStates::LoadingState;
