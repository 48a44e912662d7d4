import QtQuick
import Quillmark.Presentation
import Quillmark.Views

Column {
    id: page

    required property SettingsLayoutViewModel viewModel

    SettingHeading { text: "Documents"; topPadding: 0 }
    SettingChoice { width: parent.width; text: "Default fit"; options: page.viewModel.fitOptions }
    SettingChoice { width: parent.width; text: "Default layout"; options: page.viewModel.layoutOptions }
    SettingSwitch { width: parent.width; text: "Highlight form fields"; setting: page.viewModel.highlightForms }
    SettingSwitch { width: parent.width; text: "Animate page turns"; setting: page.viewModel.animatePageTransitions }
    SettingChoice { width: parent.width; text: "Units"; options: page.viewModel.measurementSystems }

    SettingHeading { text: "On-screen controls" }
    SettingSwitch { width: parent.width; text: "Page number"; setting: page.viewModel.displayPageIndicator }
    SettingSwitch { width: parent.width; text: "Zoom"; setting: page.viewModel.displayZoom }
    SettingSwitch { width: parent.width; text: "Back button"; setting: page.viewModel.displayNavigationHistory }
    SettingSwitch { width: parent.width; text: "Keep the menu from covering pages"; setting: page.viewModel.isMainMenuPinned }

    SettingHeading { text: "Favorite tools" }
    SettingChoice { width: parent.width; text: "Side"; options: page.viewModel.toolboxSides }
    SettingChoice { width: parent.width; text: "When a document opens"; options: page.viewModel.toolboxStates }
}
