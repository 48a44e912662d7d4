#pragma once

#include <framework/Task.h>
#include <geometry/Dimensions.h>

#include <functional>
#include <QByteArray>
#include <stop_token>

// Provides the image for an image control: an encoded image file for an area of `dimensions` pixels, or nothing. The
// control cancels the token when it no longer needs the image.
using CreateImageHandler = std::function<Task<QByteArray>(Dimensions dimensions, std::stop_token token)>;
