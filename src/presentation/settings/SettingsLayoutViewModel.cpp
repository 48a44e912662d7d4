#include <presentation/settings/SettingsLayoutViewModel.h>

SettingsLayoutViewModel::SettingsLayoutViewModel(Presentation& presentation)
    : SettingsPage(presentation, QStringLiteral("View & Layout"), QStringLiteral("ViewAndLayout")),
      _fitOptions(_context.settings().defaultPageViewMode,
          textsOf(_context.translation(), {PageFitMode::FitPage, PageFitMode::FitWidth, PageFitMode::FitHeight})),
      _layoutOptions(_context.settings().defaultDocLayoutMode,
          textsOf(_context.translation(),
              {DocLayoutMode::Single, DocLayoutMode::SingleContinuous, DocLayoutMode::Double,
                  DocLayoutMode::DoubleContinuous, DocLayoutMode::Cover, DocLayoutMode::CoverContinuous})),
      _measurementSystems(_context.settings().isMetric,
          SettingOptions::Texts<bool>{{false, QStringLiteral("Imperial")}, {true, QStringLiteral("Metric")}}),
      _toolboxStates(_context.settings().favouritesToolboxState,
          textsOf(_context.translation(),
              {FavouritesToolBoxState::ClosedByDefault, FavouritesToolBoxState::OpenByDefault,
                  FavouritesToolBoxState::RememberState})),
      _toolboxSides(_context.settings().favouritesToolboxSide,
          textsOf(_context.translation(), {FavouritesToolBoxSide::Left, FavouritesToolBoxSide::Right}))
{
}
