import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Column {
    id: page

    required property AboutViewModel viewModel

    spacing: Theme.inset

    IconPresenter { x: Theme.inset; name: "Logo"; size: 64; color: Theme.accent }
    TextEdit {
        x: Theme.inset
        width: parent.width - 2 * x
        text: page.viewModel.versionInfo
        readOnly: true
        selectByMouse: true
        color: Theme.text
        selectionColor: Theme.accent
        selectedTextColor: Theme.accentInk
        font { family: Theme.family; pixelSize: Theme.body }
        wrapMode: Text.Wrap
        Accessible.role: Accessible.StaticText
        Accessible.name: text
    }
    SettingNote { width: parent.width; text: "Free software under the GNU Affero General Public License, version 3 or later." }
    SettingNote { width: parent.width; text: "Icons: Phosphor, MIT License. Font: Inter, SIL Open Font License." }
}
