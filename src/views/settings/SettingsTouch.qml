import QtQuick
import Quillmark.Presentation
import Quillmark.Views

Column {
    id: page

    required property TouchVM viewModel

    SettingHeading { text: "Pen and fingers"; topPadding: 0 }
    SettingSwitch { width: parent.width; text: "Write with a finger"; setting: page.viewModel.useTouchToAnnotate }
    SettingSwitch { width: parent.width; text: "Smooth what a finger writes"; setting: page.viewModel.isInkSmoothing }
    SettingChoice { width: parent.width; text: "Double tap beside text"; options: page.viewModel.doubleTapActions }

    SettingHeading { text: "Selecting" }
    SettingSwitch { width: parent.width; text: "A tap selects an annotation"; setting: page.viewModel.selectAnnotationWithAnyTool }
    SettingSwitch { width: parent.width; text: "A double tap selects text"; setting: page.viewModel.selectTextFromBase }
}
