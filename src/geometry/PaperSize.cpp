#include <geometry/PaperSize.h>

namespace {

struct StandardSize {
    PageType type;
    double width;
    double height;
};

constexpr StandardSize standardSizes[] = {
    {PageType::A0, 2384, 3370},
    {PageType::A1, 1684, 2384},
    {PageType::A2, 1191, 1684},
    {PageType::A3, 842, 1191},
    {PageType::A4, 595, 842},
    {PageType::A5, 420, 595},
    {PageType::B0, 2835, 4008},
    {PageType::B1, 2004, 2835},
    {PageType::B2, 1417, 2004},
    {PageType::B3, 1001, 1417},
    {PageType::B4, 709, 1001},
    {PageType::B5, 499, 709},
    {PageType::USLegal, 612, 1008},
    {PageType::USLetter, 612, 792},
};

} // namespace

PaperSize::PaperSize(PageType type)
{
    for (const StandardSize& size : standardSizes)
        if (size.type == type) {
            _dimensions = {size.width, size.height};
            _type = type;
        }
}

PaperSize::PaperSize(const Dimensions& dimensions) : _dimensions(dimensions)
{
    for (const StandardSize& size : standardSizes)
        if (dimensions.isEquivalent({size.width, size.height}))
            _type = size.type;
}

Dimensions PaperSize::as(LengthUnit unit) const
{
    const auto side = [&](double points) { return Length::fromPostScriptPoints(points).as(unit); };
    return {side(_dimensions.width()), side(_dimensions.height())};
}
