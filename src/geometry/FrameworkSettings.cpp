#include <geometry/FrameworkSettings.h>

namespace {

std::shared_ptr<const ICanvasService> canvasService;

} // namespace

const ICanvasService& FrameworkSettings::canvas()
{
    Guard::isValid(canvasService != nullptr,
        QStringLiteral("ICanvasService is not initialized. You must set FrameworkSettings.Canvas before using the "
                       "framework."));
    return *canvasService;
}

void FrameworkSettings::setCanvas(std::shared_ptr<const ICanvasService> canvas)
{
    Guard::isValid(!canvasService, QStringLiteral("Canvas is already initialized. You cannot overwrite this value."));
    canvasService = std::move(canvas);
}
