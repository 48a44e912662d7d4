#pragma once

#include <presentation/settings/SettingsPage.h>

// How the tools write, and what becomes of it.
class AnnotationViewModel : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(Annotation, SettingsAnnotation)
    SETTING(autoCommentTextReview)
    SETTING(enablePressureSensitiveInk)
    SETTING(eraserErasesAllAnnotations)
    SETTING(flattenFormFields)
    SETTING(maxHistoryStates) // at least 1
    SETTING(autoSelectNewShape)

public:
    explicit AnnotationViewModel(Presentation& presentation)
        : SettingsPage(presentation, QStringLiteral("Annotation"), QStringLiteral("Annotation"))
    {
    }
};
