#pragma once

#include <framework/Task.h>
#include <geometry/Dimensions.h>

#include <functional>
#include <QByteArray>
#include <stop_token>

// Makes the picture that an image control asks for: an image file, for a space of so many pixels. Empty when there is
// none. The control cancels the token when it needs the picture no longer.
using CreateImageHandler = std::function<Task<QByteArray>(Dimensions dimensions, std::stop_token token)>;
