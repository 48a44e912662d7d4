#pragma once

#include <framework/Task.h>

#include <QUrl>

// Opens URLs outside of the program.
class INavigation {
public:
    virtual ~INavigation() = default;

    virtual Task<> navigate(QUrl uri) = 0;
    virtual Task<> navigateToRating() = 0; // also turns off further requests for a rating
};
