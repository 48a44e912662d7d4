#pragma once

#include <presentation/settings/SettingsPage.h>

// Settings for touch input on pages.
class TouchVM : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(Touch, SettingsTouch)
    SETTING(selectTextFromBase)
    SETTING(selectAnnotationWithAnyTool)
    SETTING(useTouchToAnnotate)
    SETTING(isInkSmoothing)
    Q_PROPERTY(SettingOptions* doubleTapActions READ doubleTapActions CONSTANT)

public:
    explicit TouchVM(Presentation& presentation);

    SettingOptions* doubleTapActions() { return &_doubleTapActions; }

private:
    SettingOptions _doubleTapActions;
};
