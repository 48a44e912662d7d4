#pragma once

#include <context/files/UserItems.h>
#include <document/DocumentEnums.h>
#include <framework/Commands.h>
#include <framework/ModalService.h>
#include <geometry/PaperSize.h>
#include <presentation/pages/ColorOption.h>
#include <presentation/ViewType.h>
#include <presentation/workspace/IProtractor.h>

// Side of the favorite tools strip, and whether it is visible.
namespace FavouriteToolsVisibilities {
Q_NAMESPACE
QML_NAMED_ELEMENT(FavouriteToolsVisibility)
enum class FavouriteToolsVisibility { LeftHidden = 0, LeftVisible = 1, RightHidden = 2, RightVisible = 3 };
Q_ENUM_NS(FavouriteToolsVisibility)
} // namespace FavouriteToolsVisibilities
using FavouriteToolsVisibilities::FavouriteToolsVisibility;

// Interface of the workspace for other view models and their views. It has a command for each screen that can be
// opened, shows dialogs, and provides the options that several forms have in common.
class IMain : public ViewModelBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(Main)
    QML_UNCREATABLE("There is one workspace.")
    COMMAND(commandShowTabbedDocuments, [this] { showTabbedDocuments(); })
    COMMAND(commandShowExplorer, [this] { showExplorer(); })
    COMMAND(commandShowPageManager, [this] { showPageManager(); })
    COMMAND(commandShowSettings, [this] { showSettings(); })
    COMMAND(commandBuildDocument, [this] { showDocBuilder(); }) // opens the document builder
    COMMAND(commandOpenSelectedDocInDocBuilder, [this] { openSelectedDocInDocBuilder().forget(); })
    COMMAND(commandShowWorkspace, [this] { showWorkspace(); }) // closes all other screens
    COMMAND(commandCloseAllDocuments, [this] { closeAllDocuments().forget(); }, false) // enabled if a document is open
    COMMAND(commandShowHelp, [this] { showHelp(); }, false) // enabled if `Deployment::help` is set
    COMMAND(commandShowWalkthrough, [this] { showWalkthrough(); })
    COMMAND(commandOpenFilesBrowser, [this] { openFilesBrowser().forget(); })
    OBSERVABLE(FavouriteToolsVisibility, favouritesVisibility)
    DEPENDENT_PROPERTY(IProtractor, protractor, setProtractor)

public:
    virtual IModalService& modal() = 0;

    // Shows or hides the favorite tools strip. While a document is open, also stores this in the settings.
    virtual void toggleFavourites(bool isVisible) = 0;
    void toggleFavourites();
    bool areFavouritesVisible() const;

    // Opens the file in a tab, or shows an error message. If the workspace is not active yet, because the program is
    // still starting, the file is opened later.
    virtual Task<> openFile(std::shared_ptr<UserFile> file) = 0;

    static const std::vector<PaperSize>& pageSizes();
    static const std::vector<ColorOption>& colorOptions();
    static const std::vector<PageOverlayMode>& pageGridModes();

private:
    virtual void showTabbedDocuments() = 0;
    virtual void showExplorer() = 0;
    virtual void showPageManager() = 0;
    virtual void showSettings() = 0;
    virtual void showDocBuilder() = 0;
    virtual Task<> openSelectedDocInDocBuilder() = 0;
    virtual void showWorkspace() = 0;
    virtual Task<> closeAllDocuments() = 0;
    virtual void showHelp() = 0;
    virtual void showWalkthrough() = 0;
    virtual Task<> openFilesBrowser() = 0;
};
