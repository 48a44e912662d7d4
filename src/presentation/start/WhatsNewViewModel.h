#pragma once

#include <context/INavigation.h>
#include <presentation/dialogs/DialogViewModelBase.h>
#include <presentation/Presentation.h>

// The new features of this version, shown when it is started for the first time. For new users of the program, the
// dialog has another title.
class WhatsNewViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(WhatsNew)
    Q_PROPERTY(bool isFirstStart MEMBER _isFirstStart CONSTANT)
    Q_PROPERTY(QString versionInfo READ versionInfo CONSTANT)
    Q_PROPERTY(QUrl releaseNotesLink READ releaseNotesLink CONSTANT) // may be empty
    COMMAND(
        commandShowReleaseNotes, [this] { _presentation.context.navigation().navigate(releaseNotesLink()).forget(); })

public:
    WhatsNewViewModel(Presentation& presentation, bool isFirstStart)
        : _presentation(presentation), _isFirstStart(isFirstStart)
    {
        commandShowReleaseNotes.setIsEnabled(!releaseNotesLink().isEmpty());
    }

    QString versionInfo() const { return _presentation.context.settings().versionLastUsed().toString(); }
    const QUrl& releaseNotesLink() const { return _presentation.deployment.releaseNotes; }

    // Closes the dialog, and does not show it again before the next version. A second press on the last button does
    // nothing.
    Q_INVOKABLE void closeDialog()
    {
        if (hasEnded())
            return;
        _presentation.context.settings().hasSeenWhatsNew.set(true);
        submit();
    }

private:
    Presentation& _presentation;
    const bool _isFirstStart;
};
