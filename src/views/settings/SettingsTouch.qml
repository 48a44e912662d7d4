import QtQuick
import Quillmark.Presentation
import Quillmark.Views

Column {
    id: page

    required property TouchVM viewModel

    SettingHeading { text: "Pen and fingers"; topPadding: 0 }
    SettingSwitch { width: parent.width; text: "Write with a finger"; setting: page.viewModel.useTouchToAnnotate }
    SettingSwitch { width: parent.width; text: "Smooth finger strokes"; setting: page.viewModel.isInkSmoothing }
    SettingChoice { width: parent.width; text: "Double tap outside text"; options: page.viewModel.doubleTapActions }

    SettingHeading { text: "Selection" }
    SettingSwitch { width: parent.width; text: "Tap to select an annotation"; setting: page.viewModel.selectAnnotationWithAnyTool }
    SettingSwitch { width: parent.width; text: "Double tap to select text"; setting: page.viewModel.selectTextFromBase }
}
