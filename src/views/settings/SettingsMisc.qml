import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Column {
    id: page

    required property MiscViewModel viewModel

    SettingSwitch { width: parent.width; text: "My settings follow me to other devices"; setting: page.viewModel.useRoamingSettings }
    SettingNote {
        width: parent.width
        text: "Each choice has settings of its own, also your name as an author. The others show after a restart."
    }
    SettingSwitch { width: parent.width; text: "Keep a log on this device"; setting: page.viewModel.isFileLogEnabled }

    Column {
        width: parent.width
        visible: page.viewModel.isEnterprise

        SettingHeading { text: "Organisation" }
        SettingSwitch { width: parent.width; text: "Always ask where to save"; setting: page.viewModel.isForceSaveAs }
        SettingNote { width: parent.width; text: "The opened file is never written over." }
        SettingSwitch { width: parent.width; text: "Remember no recent files"; setting: page.viewModel.isRecentFilesDisabled }
        SettingNote { width: parent.width; text: "For devices that several people use." }
    }

    SettingHeading { text: "Start anew" }
    SettingRow {
        width: parent.width
        text: "All settings as after the installation"
        PushButton { objectName: "reset"; text: "Reset"; dangerous: true; command: page.viewModel.commandReset }
    }
}
