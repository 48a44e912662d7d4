import QtQuick
import Quillmark.Presentation
import Quillmark.Views

Column {
    id: page

    required property SettingsLayoutViewModel viewModel

    SettingHeading { text: "Documents"; topPadding: 0 }
    SettingChoice { width: parent.width; text: "Pages of a new document fit the window by"; options: page.viewModel.fitOptions }
    SettingChoice { width: parent.width; text: "They are laid out as"; options: page.viewModel.layoutOptions }
    SettingSwitch { width: parent.width; text: "Highlight fields of forms"; setting: page.viewModel.highlightForms }
    SettingSwitch { width: parent.width; text: "Animate the turning of pages"; setting: page.viewModel.animatePageTransitions }
    SettingChoice { width: parent.width; text: "Units"; options: page.viewModel.measurementSystems }

    SettingHeading { text: "Around the document" }
    SettingSwitch { width: parent.width; text: "Page number"; setting: page.viewModel.displayPageIndicator }
    SettingSwitch { width: parent.width; text: "Zoom"; setting: page.viewModel.displayZoom }
    SettingSwitch { width: parent.width; text: "Way back to pages seen before"; setting: page.viewModel.displayNavigationHistory }
    SettingSwitch { width: parent.width; text: "Main menu always open"; setting: page.viewModel.isMainMenuPinned }

    SettingHeading { text: "Favourite tools" }
    SettingChoice { width: parent.width; text: "Side"; options: page.viewModel.toolboxSides }
    SettingChoice { width: parent.width; text: "When a document is opened"; options: page.viewModel.toolboxStates }
}
