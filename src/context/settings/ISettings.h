#pragma once

#include <context/settings/DoubleTapAction.h>
#include <context/settings/SettingsBase.h>
#include <document/DocumentEnums.h>
#include <geometry/PaperSize.h>

#include <QVersionNumber>

// Whether the toolbox with the favorite tools is open when a document is opened.
namespace FavouritesToolBoxStates {
Q_NAMESPACE
QML_NAMED_ELEMENT(FavouritesToolBoxState)
enum class FavouritesToolBoxState { ClosedByDefault = 0, OpenByDefault = 1, RememberState = 2 };
Q_ENUM_NS(FavouritesToolBoxState)
} // namespace FavouritesToolBoxStates
using FavouritesToolBoxStates::FavouritesToolBoxState;
namespace FavouritesToolBoxSides {
Q_NAMESPACE
QML_NAMED_ELEMENT(FavouritesToolBoxSide)
enum class FavouritesToolBoxSide { Left = 0, Right = 1 };
Q_ENUM_NS(FavouritesToolBoxSide)
} // namespace FavouritesToolBoxSides
using FavouritesToolBoxSides::FavouritesToolBoxSide;

// User preferences, and other values that are kept after the program ends. Read them with `value()`, and write them
// with `set()`. A missing value gets its default. Lives on the UI thread.
class ISettings : public SettingsBase {
public:
    using SettingsBase::SettingsBase;

    // Whether settings without the option `Local` are kept in the roaming store. Changing it does not copy any values.
    ObservableSetting<bool> useRoamingSettings{*this, useRoamingKey, true, Local};

    // The user
    QString currentAuthor() const; // empty if the user has not entered a name
    QString userFirstName() const { return _userFirstName.value(); }
    void setUserFirstName(const QString& name) { _userFirstName.set(name.trimmed()); }
    QString userLastName() const { return _userLastName.value(); }
    void setUserLastName(const QString& name) { _userLastName.set(name.trimmed()); }
    ObservableSetting<QString> userEmail{*this, "UserEmail", {}, Reset};
    ObservableSetting<QString> userIndustry{*this, "UserIndustry", {}, Reset};
    ObservableSetting<QString> userCompany{*this, "UserCompany", {}, Reset};
    ObservableSetting<bool> userIsSubscribed{*this, "UserUpdates", true, Reset};
    Setting<bool> userIsSubscribedChanged{*this, "UserIsSubscribedChanged", true, Local | Reset};
    ObservableSetting<bool> userUsingPen{*this, "UserUsingPen", false};
    ObservableSetting<bool> userSeenWalkthrough{*this, "UserSeenWalkthrough", false};
    ObservableSetting<QString> campaignSubscriptionId{*this, "CampaignSubscriptionId", {}, Reset};

    // The workspace
    ObservableSetting<bool> isMainMenuPinned{*this, "PinMainMenu", false, Reset};
    ObservableSetting<bool> isSubMenuPinned{*this, "PinSubMenu", false, Reset};
    ObservableSetting<bool> isRadialMenuOpen{*this, "IsRadialMenuOpen", true, Local | Reset};
    ObservableSetting<FavouritesToolBoxState> favouritesToolboxState{
        *this, "FavouritesToolboxState", FavouritesToolBoxState::RememberState, Reset};
    ObservableSetting<FavouritesToolBoxSide> favouritesToolboxSide{
        *this, "FavouritesToolboxSide", FavouritesToolBoxSide::Right, Reset};
    // Last state of the toolbox, which `FavouritesToolBoxState::RememberState` restores.
    Setting<bool> enableFavoritesToolbox{*this, "EnableFavoritesToolbox", true, Reset};
    ObservableSetting<bool> displayZoom{*this, "DisplayZoom", true, Reset};
    ObservableSetting<bool> displayNavigationHistory{*this, "DisplayNavigationHistory", true};
    ObservableSetting<bool> displayPageIndicator{*this, "DisplayPageIndicator", true, Reset};
    ObservableSetting<bool> isMetric{*this, "IsMetric", false, Reset};

    // The view of a document
    ObservableSetting<DocLayoutMode> defaultDocLayoutMode{
        *this, "DefaultPresentationMode", DocLayoutMode::SingleContinuous};
    ObservableSetting<PageFitMode> defaultPageViewMode{*this, "DefaultPageViewMode", PageFitMode::FitPage};
    ObservableSetting<bool> animatePageTransitions{*this, "AnimatePageTransitions", true, Local | Reset};
    Setting<bool> useNightViewMode{*this, "NightViewMode", false, Local | Reset};
    ObservableSetting<bool> highlightForms{*this, "HighlightForms", true, Reset};
    // Not used at present. Existing values are kept.
    ObservableSetting<bool> autoSemanticZoom{*this, "AutoSemanticZoom", false, Reset};
    ObservableSetting<DoubleTapAction> doubleTapAction{*this, "DoubleTapAction", DoubleTapAction::Zoom, Reset};

    // Tools
    ObservableSetting<bool> useTouchToAnnotate{*this, "UseTouchToAnnotate", false, Local | Reset};
    Setting<bool> isTouchToAnnotateChosenByUser{*this, "TouchToAnnotateSettled", false, Local | Reset};
    // Whether `useTouchToAnnotate` was turned on by the program, not by the user.
    Setting<bool> isTouchToAnnotateAutomatic{*this, "TouchToAnnotateAssumed", false, Local | Reset};
    Setting<QUuid> lastToolId{*this, "LastToolID", {}, Local | Reset};
    // ID of the last text markup tool that was selected in the radial menu
    Setting<QUuid> textReviewMenuCurrent{*this, "TextReviewMenuCurrent", {}, Local | Reset};
    ObservableSetting<bool> eraserErasesAllAnnotations{*this, "EraserErasesAllAnnotations", false};
    ObservableSetting<bool> enablePressureSensitiveInk{*this, "EnablePressureSensitiveInk", true, Reset};
    ObservableSetting<bool> isInkSmoothing{*this, "IsInkSmoothing", true, Local};
    ObservableSetting<bool> autoCommentTextReview{*this, "Autocommenttextreview", false};
    ObservableSetting<bool> autoSelectNewShape{*this, "AutoSelectNewShape", false};
    // Whether a double tap with a finger selects text.
    ObservableSetting<bool> selectTextFromBase{*this, "SelectTextFromBase", true, Local | Reset};
    // Whether a tap with a finger selects an annotation.
    ObservableSetting<bool> selectAnnotationWithAnyTool{*this, "SelectAnnotationWithAnyTool", true, Local};

    // Documents
    ObservableSetting<quint32> maxHistoryStates{*this, "MaxHistoryStates", 50, Local | Reset}; // number of undo steps
    // Whether flattening annotations includes form fields.
    ObservableSetting<bool> flattenFormFields{*this, "FlattenFormFields", false, Local | Reset};
    Setting<bool> showTooManyDocumentsWarning{*this, "ShowTooManyDocumentsWarning", true, Local | Reset};
    ObservableSetting<bool> isForceSaveAs{*this, "IsForceSaveAs", false, Local | Reset};
    ObservableSetting<bool> isRecentFilesDisabled{*this, "IsRecentFilesDisabled", false, Local | Reset};

    // Last input in the form for new documents
    Setting<QString> defaultBlankTitle{*this, "DefaultBlankTitle", QStringLiteral("New Document"), Reset};
    Setting<PageType> defaultBlankPageType{*this, "DefaultBlankPageType", PageType::A0, Reset};
    Setting<quint32> defaultBlankPageCount{*this, "DefaultBlankPageCount", 1, Reset};
    Setting<bool> defaultBlankIsLandscape{*this, "DefaultBlankIsLandscape", false, Reset};
    Setting<bool> defaultBlankIsPattern{*this, "DefaultBlankIsPattern", false, Reset};
    Setting<quint32> defaultBlankColor{*this, "DefaultBlankColor", 0xFFFFFFFF, Reset}; // ARGB
    Setting<PageOverlayMode> defaultBlankPattern{*this, "DefaultBlankPattern", PageOverlayMode::Notebook, Reset};

    // Last size and state of the window
    Setting<quint32> windowWidth{*this, "WindowWidth", 1200, Local | Reset};
    Setting<quint32> windowHeight{*this, "WindowHeight", 900, Local | Reset};
    Setting<bool> isWindowMaximized{*this, "IsWindowMaximized", false, Local | Reset};

    // The program itself
    QUuid applicationId(); // random ID, created at the first call
    QVersionNumber versionLastUsed(); // 1.0.0.0 if the program has never run
    void setVersionLastUsed(const QVersionNumber& version);
    Setting<quint32> timesLaunched{*this, "TimesLaunched", 0, Local | Reset}; // 0 until the first start is complete
    // Set to false again when the major or minor version changes.
    Setting<bool> hasSeenWhatsNew{*this, "HasSeenWhatsNew", false, Local | Reset};
    Setting<bool> promptToRate{*this, "PromptToRate", true, Reset};
    Setting<bool> appRated{*this, "AppRated", false, Reset};
    ObservableSetting<bool> isFileLogEnabled{*this, "IsFileLogEnabled", false, Local};

    // Resets all settings with the option `Reset`, and turns off `useRoamingSettings`. An `ObservableSetting` shows its
    // default only after a restart.
    virtual Task<> reset() = 0;

private:
    Setting<QString> _userFirstName{*this, "UserFirstName", {}, Reset};
    Setting<QString> _userLastName{*this, "UserLastName", {}, Reset};
    Setting<QString> _versionLastUsed{*this, "VersionLastUsed", {}, Local | Reset};
};
