#pragma once

#include <presentation/Presentation.h>

// The tour through the program: eleven screens to page through. It is shown when the program is started for the first
// time, and can be opened again later.
class WalkthroughViewModel : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Walkthrough)
    PROPERTY(int, screenIndex, setScreenIndex)
    Q_PROPERTY(int screenCount MEMBER screenCount CONSTANT)
    COMMAND(commandNext, [this] { updateIndex(screenIndex() + 1); })
    COMMAND(commandPrevious, [this] { updateIndex(screenIndex() - 1); }, false)
    COMMAND(commandRestart, [this] { updateIndex(0); })
    COMMAND(commandTutorials, [this] { _main.commandShowHelp.execute(); })
    COMMAND(commandExit, [this] { exit(); })

public:
    explicit WalkthroughViewModel(Presentation& presentation) : _context(presentation.context), _main(presentation.main)
    {
        commandTutorials.setIsEnabled(_main.commandShowHelp.isEnabled());
    }

    static constexpr int screenCount = 11;
    Event<> closed; // the user has left the tour

private:
    void updateIndex(int index);
    void exit();

    IAppContext& _context;
    IMain& _main;
};
