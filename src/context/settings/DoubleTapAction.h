#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// Action of a double tap on a document, chosen by the user.
namespace DoubleTapActions {
Q_NAMESPACE
QML_NAMED_ELEMENT(DoubleTapAction)
enum class DoubleTapAction { None = 0, Zoom = 1, Bookmark = 2, Menu = 3 };
Q_ENUM_NS(DoubleTapAction)
} // namespace DoubleTapActions
using DoubleTapActions::DoubleTapAction;
