#include <engine/DefaultAppearance.h>

#include <engine/inner/PrintColors.h>

#include <algorithm>
#include <cmath>
#include <QList>

namespace rudu {

namespace {

QByteArray toText(double number)
{
    // PDF does not support exponents, which Qt uses for very small numbers.
    return std::abs(number) < 0.001 ? QByteArray("0") : QByteArray::number(number, 'g', 6);
}

QByteArray toText(const Color& color, const char* operation)
{
    return toText(color.red) + ' ' + toText(color.green) + ' ' + toText(color.blue) + ' ' + operation + ' ';
}

} // namespace

std::optional<Color> Color::fromComponents(const std::vector<double>& components)
{
    const auto component = [&](std::size_t i) {
        return std::isfinite(components[i]) ? std::clamp(components[i], 0.0, 1.0) : 0;
    };
    switch (components.size()) {
    case 1:
        return Color{component(0), component(0), component(0)};
    case 3:
        return Color{component(0), component(1), component(2)};
    case 4: {
        const auto [red, green, blue] =
            inner::cmykToRgb({float(component(0)), float(component(1)), float(component(2)), float(component(3))});
        return Color{red, green, blue};
    }
    default:
        return std::nullopt;
    }
}

DefaultAppearance DefaultAppearance::parse(const QByteArray& content)
{
    DefaultAppearance result;
    std::vector<double> numbers;
    QByteArray name;
    const auto number = [&](double missing) { return numbers.empty() ? missing : numbers.back(); };
    for (const QByteArray& word : content.simplified().replace('/', " /").split(' ')) {
        bool isNumber = false;
        const double value = word.toDouble(&isNumber);
        if (isNumber) {
            numbers.push_back(std::clamp(value, -10'000.0, 10'000.0));
            continue;
        }
        if (word.startsWith('/')) {
            name = word.mid(1);
            continue;
        }
        if (word == "Tf") {
            result.font = name;
            result.fontSize = std::max(0.0, number(0));
        } else if (word == "Tc") {
            result.characterSpacing = number(0);
        } else if (word == "w") {
            result.lineWidth = std::max(0.0, number(1));
        } else if (word == "g" || word == "rg" || word == "k") {
            result.fill = Color::fromComponents(numbers).value_or(result.fill);
        } else if (word == "G" || word == "RG" || word == "K") {
            result.stroke = Color::fromComponents(numbers).value_or(result.stroke);
        }
        numbers.clear();
    }
    return result;
}

QByteArray DefaultAppearance::colorContent() const
{
    return toText(stroke, "RG") + toText(fill, "rg");
}

QByteArray DefaultAppearance::toContent() const
{
    return colorContent() + '/' + font + ' ' + toText(fontSize) + " Tf";
}

} // namespace rudu
