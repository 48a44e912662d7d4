import QtQuick
import Quillmark.Presentation
import Quillmark.Views

Column {
    id: page

    required property TouchVM viewModel

    SettingHeading { text: qsTr("Fingers"); topPadding: 0 }
    SettingSwitch { width: parent.width; text: qsTr("Write with a finger"); setting: page.viewModel.useTouchToAnnotate }
    SettingSwitch { width: parent.width; text: qsTr("Smooth what is written"); setting: page.viewModel.isInkSmoothing }
    SettingChoice { width: parent.width; text: qsTr("Double tap"); options: page.viewModel.doubleTapActions }

    SettingHeading { text: qsTr("Selecting") }
    SettingSwitch { width: parent.width; text: qsTr("A tap selects an annotation"); setting: page.viewModel.selectAnnotationWithAnyTool }
    SettingSwitch { width: parent.width; text: qsTr("A double tap selects text"); setting: page.viewModel.selectTextFromBase }
}
