#pragma once

#include <context/ControllerBase.h>
#include <context/INavigation.h>

class NavigationController : public ControllerBase, public INavigation {
public:
    using ControllerBase::ControllerBase;

    Task<> navigate(QUrl uri) override;
    Task<> navigateToRating() override;
};
