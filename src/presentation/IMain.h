#pragma once

#include <context/files/UserItems.h>
#include <document/DocumentEnums.h>
#include <framework/Commands.h>
#include <framework/ModalService.h>
#include <geometry/PaperSize.h>
#include <presentation/pages/ColorOption.h>
#include <presentation/ViewType.h>
#include <presentation/workspace/IProtractor.h>

// On which side the strip of favourite tools lies, and whether it shows.
namespace FavouriteToolsVisibilities {
Q_NAMESPACE
QML_NAMED_ELEMENT(FavouriteToolsVisibility)
enum class FavouriteToolsVisibility { LeftHidden = 0, LeftVisible = 1, RightHidden = 2, RightVisible = 3 };
Q_ENUM_NS(FavouriteToolsVisibility)
} // namespace FavouriteToolsVisibilities
using FavouriteToolsVisibilities::FavouriteToolsVisibility;

// The workspace as other view models and their views see it: the ways to the other screens, the dialogs, and the
// choices that several forms offer. A screen that is added gets its command here.
class IMain : public ViewModelBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(Main)
    QML_UNCREATABLE("There is one workspace.")
    COMMAND(commandShowTabbedDocuments, [this] { showTabbedDocuments(); })
    COMMAND(commandShowExplorer, [this] { showExplorer(); })
    COMMAND(commandShowPageManager, [this] { showPageManager(); })
    COMMAND(commandShowSettings, [this] { showSettings(); })
    COMMAND(commandBuildDocument, [this] { showDocBuilder(); }) // from pages of several files
    COMMAND(commandOpenSelectedDocInDocBuilder, [this] { openSelectedDocInDocBuilder().forget(); })
    COMMAND(commandShowWorkspace, [this] { showWorkspace(); }) // leaves every other screen
    COMMAND(commandCloseAllDocuments, [this] { closeAllDocuments().forget(); }, false) // enabled while any is open
    COMMAND(commandShowHelp, [this] { showHelp(); }, false) // enabled where there is a help page
    COMMAND(commandShowWalkthrough, [this] { showWalkthrough(); })
    COMMAND(commandOpenFilesBrowser, [this] { openFilesBrowser().forget(); })
    OBSERVABLE(FavouriteToolsVisibility, favouritesVisibility)
    DEPENDENT_PROPERTY(IProtractor, protractor, setProtractor)

public:
    virtual IModalService& modal() = 0;

    // Shown by the strip of favourite tools; remembered while a document is open.
    virtual void toggleFavourites(bool isVisible) = 0;
    void toggleFavourites();
    bool areFavouritesVisible() const;

    // Ends with a tab that shows the file, or with a notice that it cannot be opened. Files that come before the
    // workspace is active wait until it is.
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
