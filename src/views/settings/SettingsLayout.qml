import QtQuick
import Quillmark.Presentation
import Quillmark.Views

Column {
    id: page

    required property SettingsLayoutViewModel viewModel

    SettingHeading { text: qsTr("Documents"); topPadding: 0 }
    SettingChoice { width: parent.width; text: qsTr("Pages of a new document fit the window by"); options: page.viewModel.fitOptions }
    SettingChoice { width: parent.width; text: qsTr("They are laid out as"); options: page.viewModel.layoutOptions }
    SettingSwitch { width: parent.width; text: qsTr("Highlight fields of forms"); setting: page.viewModel.highlightForms }
    SettingSwitch { width: parent.width; text: qsTr("Animate the turning of pages"); setting: page.viewModel.animatePageTransitions }
    SettingSwitch { width: parent.width; text: qsTr("Automatic semantic zoom"); setting: page.viewModel.autoSemanticZoom }
    SettingChoice { width: parent.width; text: qsTr("Units"); options: page.viewModel.measurementSystems }

    SettingHeading { text: qsTr("Around the document") }
    SettingSwitch { width: parent.width; text: qsTr("Page number"); setting: page.viewModel.displayPageIndicator }
    SettingSwitch { width: parent.width; text: qsTr("Zoom"); setting: page.viewModel.displayZoom }
    SettingSwitch { width: parent.width; text: qsTr("Way back to pages seen before"); setting: page.viewModel.displayNavigationHistory }
    SettingSwitch { width: parent.width; text: qsTr("Main menu always open"); setting: page.viewModel.isMainMenuPinned }

    SettingHeading { text: qsTr("Favourite tools") }
    SettingChoice { width: parent.width; text: qsTr("Side"); options: page.viewModel.toolboxSides }
    SettingChoice { width: parent.width; text: qsTr("When a document is opened"); options: page.viewModel.toolboxStates }
}
