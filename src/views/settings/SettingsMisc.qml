import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Column {
    id: page

    required property MiscViewModel viewModel

    SettingSwitch { width: parent.width; text: "Store settings in the configuration folder"; setting: page.viewModel.useRoamingSettings }
    SettingNote {
        width: parent.width
        text: "Computers that share ~/.config also share these settings and your name. "
            + "To keep this computer's settings separate, turn this off and restart Quillmark."
    }
    SettingSwitch { width: parent.width; text: "Keep a log in ~/.local/share/quillmark"; setting: page.viewModel.isFileLogEnabled }

    Column {
        width: parent.width
        visible: page.viewModel.isEnterprise

        SettingHeading { text: "Organization" }
        SettingSwitch { width: parent.width; text: "Always ask where to save"; setting: page.viewModel.isForceSaveAs }
        SettingNote { width: parent.width; text: "The original file is never overwritten." }
        SettingSwitch { width: parent.width; text: "Don't remember recent files"; setting: page.viewModel.isRecentFilesDisabled }
        SettingNote { width: parent.width; text: "For shared computers." }
    }

    SettingHeading { text: "Reset" }
    SettingRow {
        width: parent.width
        text: "Most settings, your name and your favorite tools"
        PushButton { objectName: "reset"; text: "Reset"; dangerous: true; command: page.viewModel.commandReset }
    }
}
