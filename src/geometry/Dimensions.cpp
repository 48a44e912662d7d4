#include <geometry/Dimensions.h>

#include <geometry/LocalNumbers.h>

QString Dimensions::toString() const
{
    return QStringLiteral("Dimensions (%1x%2)").arg(localNumber(_width), localNumber(_height));
}

double Dimensions::calculateOptimalScale(
    double sourceWidth, double sourceHeight, double targetWidth, double targetHeight, bool isUniformToFill)
{
    const double scaleX = targetWidth / sourceWidth;
    const double scaleY = targetHeight / sourceHeight;
    if (isUniformToFill)
        return std::max(scaleX, scaleY);
    // If both scales are equal except for rounding errors, the scale of the width is used.
    constexpr double roundingError = 1e-08;
    return sourceHeight * scaleX - targetHeight > roundingError ? scaleY : scaleX;
}

quint32 Dimensions::getOptimalPixelSize(quint32 originalSize, double requestedSize)
{
    return static_cast<quint32>(std::min<double>(UDouble::clamp(std::ceil(requestedSize)), originalSize));
}

bool Dimensions::adjustForOrientation(
    double sourceWidth, double sourceHeight, double& targetWidth, double& targetHeight, bool shrink)
{
    Guard::isPositive(sourceWidth, "sourceWidth");
    Guard::isPositive(sourceHeight, "sourceHeight");
    Guard::isPositive(targetWidth, "targetWidth");
    Guard::isPositive(targetHeight, "targetHeight");

    const double sourceRatio = sourceWidth / sourceHeight;
    const double targetRatio = targetWidth / targetHeight;
    const bool isTooWide = targetRatio > sourceRatio;
    if (!isTooWide && !(targetRatio < sourceRatio))
        return false;
    if (isTooWide == shrink)
        targetWidth = targetHeight * sourceRatio;
    else
        targetHeight = targetWidth / sourceRatio;
    return true;
}

bool Dimensions::adjustForOrientation(
    double sourceWidth, double sourceHeight, quint32& targetWidth, quint32& targetHeight, bool shrink)
{
    double width = targetWidth;
    double height = targetHeight;
    if (!adjustForOrientation(sourceWidth, sourceHeight, width, height, shrink))
        return false;
    constexpr double largest = std::numeric_limits<quint32>::max();
    targetWidth = static_cast<quint32>(std::min(std::nearbyint(width), largest));
    targetHeight = static_cast<quint32>(std::min(std::nearbyint(height), largest));
    return true;
}
