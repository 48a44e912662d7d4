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

PaperLook PaperLook::ofNewDocuments(const ISettings& settings)
{
    return {settings.defaultBlankIsPattern.value(), settings.defaultBlankColor.value(),
        settings.defaultBlankPattern.value()};
}

PaperForm::PaperForm(IAppContext& context, const std::vector<ColorOption>& colors)
    : selectedBackgroundPattern(choiceOf(patterns(), context.translation())), selectedColor(plain(colors)),
      _context(context)
{
}

PaperLook PaperForm::look() const
{
    return {isPattern(), selectedColor.value(), selectedBackgroundPattern.value()};
}

void PaperForm::setLook(const PaperLook& look)
{
    setIsPattern(look.isPattern);
    selectedColor.set(look.color);
    selectedBackgroundPattern.choose(0);
    selectedBackgroundPattern.set(look.pattern);
}
