#include <presentation/pages/PaperForm.h>

#include <context/settings/ISettings.h>
#include <presentation/IMain.h>
#include <presentation/pages/PaperNames.h>

namespace {

std::vector<ColorOption> plain(std::vector<ColorOption> colors)
{
    std::erase_if(colors, [](const ColorOption& option) { return option.type == ColorOption::Type::Pattern; });
    return colors;
}

std::vector<PageOverlayMode> patterns()
{
    auto patterns = IMain::pageGridModes();
    std::erase(patterns, PageOverlayMode::None);
    return patterns;
}

} // namespace

PageBackground PageBackground::ofNewDocuments(const ISettings& settings)
{
    return {settings.defaultBlankIsPattern.value(), settings.defaultBlankColor.value(),
        settings.defaultBlankPattern.value()};
}

PaperForm::PaperForm(IAppContext& context, const std::vector<ColorOption>& colors)
    : selectedBackgroundPattern(createPatternSelection(patterns(), context.translation())),
      selectedColor(plain(colors)), _context(context)
{
}

PageBackground PaperForm::background() const
{
    return {isPattern(), selectedColor.value(), selectedBackgroundPattern.value()};
}

void PaperForm::setBackground(const PageBackground& background)
{
    setIsPattern(background.isPattern);
    selectedColor.set(background.color);
    selectedBackgroundPattern.setIndex(0);
    selectedBackgroundPattern.set(background.pattern);
}
