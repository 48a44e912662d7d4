#include <algorithm>
#include <context/tools/ToolKind.h>
#include <context/TranslationController.h>

namespace {

template <class T> struct Text {
    T value;
    const char* text;
};

constexpr Text<RotationDirection> rotationDirections[] = {
    {RotationDirection::Clockwise, "Clockwise"},
    {RotationDirection::CounterClockwise, "Counter Clockwise"},
};

constexpr Text<DocLayoutMode> docLayoutModes[] = {
    {DocLayoutMode::Single, "Single page"},
    {DocLayoutMode::SingleContinuous, "Single page continuous"},
    {DocLayoutMode::Double, "Double page"},
    {DocLayoutMode::DoubleContinuous, "Double page continuous"},
    {DocLayoutMode::Cover, "Cover page"},
    {DocLayoutMode::CoverContinuous, "Cover page continuous"},
};

constexpr Text<PageFitMode> pageFitModes[] = {
    {PageFitMode::FitPage, "Fit to page"},
    {PageFitMode::FitWidth, "Fit to width"},
    {PageFitMode::Zoom, "Document default"},
    {PageFitMode::FitHeight, "Fit to height"},
    {PageFitMode::FitAll, "Fit all pages"},
};

constexpr Text<PageOverlayMode> pageOverlayModes[] = {
    {PageOverlayMode::None, "None"},
    {PageOverlayMode::Notebook, "Notebook Paper"},
    {PageOverlayMode::GreggRuled, "Gregg Ruled Paper"},
    {PageOverlayMode::PitmanRuled, "Pitman Ruled Paper"},
    {PageOverlayMode::GridLightBlueOneEighthInch, "Graph paper 1/8\""},
    {PageOverlayMode::GridLightBlueOneQuarterInch, "Graph paper 1/4\""},
    {PageOverlayMode::GridLightBlueOneHalfCentimeter, "Graph paper 1/2 cm"},
    {PageOverlayMode::GridLightBlueOneCentimeter, "Graph paper 1 cm"},
    {PageOverlayMode::GridEngineering, "Engineering Grid"},
    {PageOverlayMode::IsometricLightBlueOneHalfInch, "Isometric Grid 1/2\""},
    {PageOverlayMode::IsometricLightBlueOneCentimeter, "Isometric Grid 1 cm"},
};

constexpr Text<FavouritesToolBoxState> favouritesToolBoxStates[] = {
    {FavouritesToolBoxState::ClosedByDefault, "Closed by default"},
    {FavouritesToolBoxState::OpenByDefault, "Open by default"},
    {FavouritesToolBoxState::RememberState, "Remember last used"},
};

constexpr Text<FavouritesToolBoxSide> favouritesToolBoxSides[] = {
    {FavouritesToolBoxSide::Left, "Left"},
    {FavouritesToolBoxSide::Right, "Right"},
};

constexpr Text<DoubleTapAction> doubleTapActions[] = {
    {DoubleTapAction::None, "Do nothing"},
    {DoubleTapAction::Zoom, "Zoom on tapped object"},
    {DoubleTapAction::Bookmark, "Create new bookmark"},
    {DoubleTapAction::Menu, "Open menu where I tap"},
};

template <class T> QString textOf(const T* found, int value)
{
    if (!found)
        throw ArgumentOutOfRangeError("value", QStringLiteral("The value has no text."), QString::number(value));
    return QString::fromLatin1(found->text);
}

template <class T, std::size_t count> QString find(const Text<T> (&texts)[count], T value)
{
    const auto* const found = std::ranges::find(texts, value, &Text<T>::value);
    return textOf(found == std::end(texts) ? nullptr : found, int(value));
}

// Returns an empty string for values without a text, because exceptions must not reach QML.
template <class T> QString textOrEmpty(T value)
{
    try {
        return EnumerationTexts().get(value);
    } catch (const ArgumentOutOfRangeError&) {
        return {};
    }
}

} // namespace

QString EnumerationTexts::get(ToolType type) const
{
    return textOf(ToolKind::find(type), int(type));
}

QString EnumerationTexts::get(RotationDirection direction) const
{
    return find(rotationDirections, direction);
}

QString EnumerationTexts::get(DocLayoutMode mode) const
{
    return find(docLayoutModes, mode);
}

QString EnumerationTexts::get(PageFitMode mode) const
{
    return find(pageFitModes, mode);
}

QString EnumerationTexts::get(PageOverlayMode mode) const
{
    return find(pageOverlayModes, mode);
}

QString EnumerationTexts::get(FavouritesToolBoxState state) const
{
    return find(favouritesToolBoxStates, state);
}

QString EnumerationTexts::get(FavouritesToolBoxSide side) const
{
    return find(favouritesToolBoxSides, side);
}

QString EnumerationTexts::get(DoubleTapAction action) const
{
    return find(doubleTapActions, action);
}

QString Translation::tool(ToolType type)
{
    return textOrEmpty(type);
}

QString Translation::toolIcon(ToolType type)
{
    const auto* const kind = ToolKind::find(type);
    return kind ? QString::fromLatin1(kind->icon) : QString();
}

QString Translation::layout(DocLayoutMode mode)
{
    return textOrEmpty(mode);
}

QString Translation::fit(PageFitMode mode)
{
    return textOrEmpty(mode);
}
