#include <context/NavigationController.h>
#include <context/settings/ISettings.h>
#include <services/ISystemService.h>

Task<> NavigationController::navigate(QUrl uri)
{
    return serviceFactory().createSystemService()->navigateToUri(std::move(uri));
}

Task<> NavigationController::navigateToRating()
{
    co_await serviceFactory().createSystemService()->navigateToRating();
    context().settings().appRated.set(true);
    context().settings().promptToRate.set(false);
}
