#pragma once

#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <framework/ViewModelBase.h>

// Type of the screen, panel or dialog that a view model stands for.
namespace ViewTypes {
Q_NAMESPACE
QML_NAMED_ELEMENT(ViewType)
enum class ViewType {
    Unknown = 0,
    About = 1,
    Account = 2,
    Annotation = 3,
    Bookmarks = 4,
    BookmarkModal = 5,
    DocBuilder = 6,
    DocBuilderFilterModal = 7,
    DocBuilderProgressModal = 8,
    Document = 9,
    DocumentNavigation = 10,
    DocumentNew = 11,
    DocumentOptions = 12,
    Documents = 13,
    Directory = 14,
    DiscoverPinfolio = 15,
    EditSelectedAnnots = 17,
    Explorer = 18,
    FavouriteTools = 19,
    File = 20,
    Home = 21,
    Help = 22,
    History = 23,
    ImportPagesModal = 24,
    Layout = 25,
    MarkupHistory = 26,
    MarkupHistoryModal = 27,
    Menu = 28,
    MergePromptModal = 29,
    Miscellaneous = 30,
    Online = 31,
    Pages = 32,
    PasswordPromptModal = 33,
    PrintAdvancedModal = 34,
    SaveAdvancedModal = 36,
    Search = 37,
    SelectedAnnots = 38,
    Settings = 39,
    SignatureModal = 40,
    SignatureSelectionModal = 41,
    Tabs = 42,
    TextEntryModal = 43,
    Touch = 44,
    UserFolders = 45,
    ViewportModal = 46,
    Walkthrough = 47,
    WhatsNew = 48,
    Workspace = 49,
};
Q_ENUM_NS(ViewType)
} // namespace ViewTypes
using ViewTypes::ViewType;

// Must be at the beginning of every view model. Sets its `ViewType`, registers it in QML under the name of its class,
// and names the QML file of its view: VIEW_MODEL(Search) is shown by Search.qml, VIEW_MODEL(DocumentOptions, Options)
// by Options.qml.
// clang-format off
#define VIEW_MODEL(...) VIEW_MODEL_SHOWN_BY(__VA_ARGS__, __VA_ARGS__, )
#define VIEW_MODEL_SHOWN_BY(type, view, ...)                                                                           \
    QML_ELEMENT                                                                                                        \
    QML_UNCREATABLE("View models are made by their owners.")                                                           \
    Q_CLASSINFO("View", #view)                                                                                         \
public:                                                                                                                \
    int id() const override { return static_cast<int>(ViewType::type); }                                               \
private:
// clang-format on

// Declares a QML property for one of the user's settings: with SETTING(isMetric), QML can read and write
// `isMetric.value`. The view model needs a member `_context` of type `IAppContext&`.
// clang-format off
#define SETTING(name)                                                                                                  \
    Q_PROPERTY(ObservableBase* name READ name##InQml CONSTANT)                                                      \
private:                                                                                                               \
    ObservableBase* name##InQml() const { return &_context.settings().name; }
// clang-format on
