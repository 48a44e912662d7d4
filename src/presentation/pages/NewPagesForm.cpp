#include <presentation/pages/NewPagesForm.h>

#include <presentation/pages/PaperNames.h>

namespace {

QString nameOf(BeforeOrAfter placement)
{
    return placement == BeforeOrAfter::Before ? QStringLiteral("Before") : QStringLiteral("After");
}

QString nameOf(PageOrientation orientation)
{
    return orientation == PageOrientation::Portrait ? QStringLiteral("Portrait") : QStringLiteral("Landscape");
}

} // namespace

NewPagesForm::NewPagesForm(
    IAppContext& context, std::vector<PaperSize> pageSizes, const std::vector<ColorOption>& colors)
    : PaperForm(context, colors), selectedPlacement({BeforeOrAfter::Before, BeforeOrAfter::After},
                                      [](auto placement) { return nameOf(placement); }),
      selectedOrientation({PageOrientation::Portrait, PageOrientation::Landscape},
          [](auto orientation) { return nameOf(orientation); }),
      selectedPageSize(
          pageSizes, [&context](const auto& size) { return ::nameOf(size, context.settings().isMetric.value()); }),
      _pageSizes(std::move(pageSizes))
{
    selectedPlacement.set(BeforeOrAfter::After);
}

void NewPagesForm::resetTo(const PaperSize& neighbour)
{
    setPagesToAdd(1);
    if (neighbour.isEmpty())
        return selectedPageSize.setOptions(_pageSizes);
    const PaperSize portraitSize = neighbour.isLandscape() ? neighbour.rotated() : neighbour;
    auto sizes = _pageSizes;
    if (std::ranges::find(sizes, portraitSize) == sizes.end())
        sizes.insert(sizes.begin(), portraitSize);
    selectedPageSize.setOptions(std::move(sizes));
    selectedPageSize.set(portraitSize);
    selectedOrientation.set(neighbour.isLandscape() ? PageOrientation::Landscape : PageOrientation::Portrait);
}

PagesAddArgs NewPagesForm::createPagesArgs(int neighbour) const
{
    const bool isAfter = selectedPlacement.value() == BeforeOrAfter::After;
    const auto startPage = static_cast<quint32>(std::max(neighbour + (isAfter ? 1 : 0), 1));
    const auto count = static_cast<quint32>(std::clamp(pagesToAdd(), 1, maxPagesToAdd()));
    const PaperSize& portraitSize = selectedPageSize.value();
    const bool isLandscape = selectedOrientation.value() == PageOrientation::Landscape;
    const PaperSize size = isLandscape ? portraitSize.rotated() : portraitSize;
    if (isPattern())
        return {startPage, count, size, 0xFFFFFFFF, selectedBackgroundPattern.value()};
    return {startPage, count, size, selectedColor.value()};
}
