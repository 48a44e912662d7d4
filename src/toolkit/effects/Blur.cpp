#include <toolkit/effects/Blur.h>

#include <cmath>
#include <vector>

namespace {

// Box blur: replaces each byte of a row or column with the mean of the bytes up to `radius` positions away.
void smooth(uchar* line, int length, qsizetype step, int radius, std::vector<uchar>& before)
{
    for (int i = 0; i < length; ++i)
        before[i] = line[i * step];
    const auto at = [&](int index) { return int(before[std::clamp(index, 0, length - 1)]); };
    const int count = 2 * radius + 1;
    int sum = count / 2;
    for (int i = -radius; i <= radius; ++i)
        sum += at(i);
    for (int i = 0; i < length; ++i) {
        line[i * step] = uchar(sum / count);
        sum += at(i + radius + 1) - at(i - radius);
    }
}

} // namespace

QImage blurred(QImage image, double deviation)
{
    // Three box blurs approximate a Gaussian blur.
    constexpr int passes = 3;
    const int radius = static_cast<int>(std::lround((std::sqrt(1 + 4 * deviation * deviation) - 1) / 2));
    if (radius <= 0 || image.isNull())
        return image;
    const int channels = image.depth() / 8;
    const int rowBytes = image.width() * channels;
    const qsizetype rowStep = image.bytesPerLine();
    uchar* const bits = image.bits();
    std::vector<uchar> before(std::max(image.width(), image.height()));
    for (int pass = 0; pass < passes; ++pass) {
        for (int y = 0; y < image.height(); ++y)
            for (int channel = 0; channel < channels; ++channel)
                smooth(bits + y * rowStep + channel, image.width(), channels, radius, before);
        for (int x = 0; x < rowBytes; ++x)
            smooth(bits + x, image.height(), rowStep, radius, before);
    }
    return image;
}
