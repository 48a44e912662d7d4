#pragma once

#include <presentation/dialogs/SignatureSelectionViewModel.h>
#include <presentation/RunCommand.h>
#include <presentation/settings/SettingsPage.h>

// Settings for annotation tools, flattening and undo, and the user's signatures.
class AnnotationViewModel : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(Annotation, SettingsAnnotation)
    SETTING(autoCommentTextReview)
    SETTING(enablePressureSensitiveInk)
    SETTING(eraserErasesAllAnnotations)
    SETTING(flattenFormFields)
    SETTING(maxHistoryStates) // number of undo steps, at least 1
    SETTING(autoSelectNewShape)
    COMMAND(commandSignatures, [this] { manageSignatures().forget(); })

public:
    explicit AnnotationViewModel(Presentation& presentation)
        : SettingsPage(presentation, QStringLiteral("Annotation"), QStringLiteral("Annotation"))
    {
    }

private:
    Task<> manageSignatures()
    {
        const auto show = [this] { return _main.modal().enqueue(makeShared<SignatureSelectionViewModel>(_context)); };
        co_await runCommand(_context, *this, commandSignatures, QStringLiteral("Unable to show the signatures"), show);
    }
};
