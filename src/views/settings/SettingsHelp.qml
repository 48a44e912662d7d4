import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Column {
    id: page

    required property HelpViewModel viewModel

    SettingRow {
        width: parent.width
        visible: page.viewModel.commandHelp.isEnabled // there may be no help page
        text: "Questions and suggestions"
        PushButton { text: "Open help page"; command: page.viewModel.commandHelp }
    }
    SettingRow {
        width: parent.width
        text: "See what Quillmark can do"
        PushButton { objectName: "tour"; text: "Take the tour"; command: page.viewModel.commandWalkthrough }
    }
}
