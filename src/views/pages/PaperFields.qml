import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Fields for the appearance of new pages. Used by all forms that create pages.
Column {
    id: fields

    required property PaperForm form

    spacing: Theme.margin

    component Kind: Tab { width: fields.width / 2 } // qmllint disable unqualified

    Row {
        width: parent.width
        Kind { objectName: "plain"; text: "Plain paper"; checked: !fields.form.isPattern; onClicked: fields.form.isPattern = false }
        Kind { objectName: "ruled"; text: "Ruled paper"; checked: fields.form.isPattern; onClicked: fields.form.isPattern = true }
    }
    PaperColorField { objectName: "colors"; width: parent.width; visible: !fields.form.isPattern; paper: fields.form.selectedColor }
    Field {
        width: parent.width
        visible: fields.form.isPattern
        label: "Pattern"
        SelectionChoice { objectName: "patterns"; width: parent.width; selection: fields.form.selectedBackgroundPattern }
    }
}
