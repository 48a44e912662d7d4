#pragma once

#include <presentation/settings/SettingsPage.h>

// Settings for the look of documents and of the workspace.
class SettingsLayoutViewModel : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(Layout, SettingsLayout)
    Q_PROPERTY(SettingOptions* fitOptions READ fitOptions CONSTANT)
    Q_PROPERTY(SettingOptions* layoutOptions READ layoutOptions CONSTANT)
    Q_PROPERTY(SettingOptions* measurementSystems READ measurementSystems CONSTANT)
    Q_PROPERTY(SettingOptions* toolboxStates READ toolboxStates CONSTANT)
    Q_PROPERTY(SettingOptions* toolboxSides READ toolboxSides CONSTANT)
    SETTING(highlightForms)
    SETTING(animatePageTransitions)
    SETTING(displayZoom)
    SETTING(displayNavigationHistory)
    SETTING(displayPageIndicator)
    SETTING(isMainMenuPinned)

public:
    explicit SettingsLayoutViewModel(Presentation& presentation);

    // Defaults for documents that are opened for the first time.
    SettingOptions* fitOptions() { return &_fitOptions; }
    SettingOptions* layoutOptions() { return &_layoutOptions; }

    SettingOptions* measurementSystems() { return &_measurementSystems; }
    SettingOptions* toolboxStates() { return &_toolboxStates; }
    SettingOptions* toolboxSides() { return &_toolboxSides; }

private:
    SettingOptions _fitOptions;
    SettingOptions _layoutOptions;
    SettingOptions _measurementSystems;
    SettingOptions _toolboxStates;
    SettingOptions _toolboxSides;
};
