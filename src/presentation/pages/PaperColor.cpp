#include <presentation/pages/PaperColor.h>

PaperColor::PaperColor(std::vector<ColorOption> options)
    : option(std::move(options), [](const ColorOption& offered) { return offered.name; })
{
    _changes.push_back(option.propertyChanged.subscribe([this](auto&&) { notify({"isCustom"}); }));
    _changes.push_back(customColor.changed.subscribe([this](auto&&...) { notify({"customText"}); }));
}

void PaperColor::set(ColorComponents color)
{
    const auto& options = option.options();
    auto found = std::ranges::find(options, color, &ColorOption::color);
    if (found == options.end()) {
        found = std::ranges::find(options, ColorOption::Type::CustomColor, &ColorOption::type);
        customColor.set(color);
    }
    option.setIndex(static_cast<int>(found - options.begin()));
}

void PaperColor::setCustomText(const QString& text)
{
    customColor.set(ColorComponents::fromHexOrDefault(text, customColor.value()));
}

QVariantList PaperColor::colors() const
{
    QVariantList colors;
    for (const ColorOption& offered : option.options()) {
        const bool isOwn = offered.type == ColorOption::Type::CustomColor;
        colors << qml::toVariant(isOwn ? customColor.value() : offered.color);
    }
    return colors;
}
