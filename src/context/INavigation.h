#pragma once

#include <framework/Task.h>

#include <QUrl>

// The ways out of the program.
class INavigation {
public:
    virtual ~INavigation() = default;

    virtual Task<> navigate(QUrl uri) = 0;
    virtual Task<> navigateToRating() = 0; // and asks for no rating again
};
