import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Dialog to draw a new signature, and to enter its name and its company or purpose.
DialogFrame {
    id: form

    required property CreateSignatureVM viewModel

    title: "Draw your signature"
    asides: IconButton { objectName: "reset"; icon.name: "Undo"; text: "Start over"; command: form.viewModel.commandReset }
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: form.viewModel.commandCancel },
        PushButton { objectName: "save"; text: "Save"; primary: true; command: form.viewModel.commandSave; FormSubmit { } }
    ]
    Keys.onEscapePressed: viewModel.commandCancel.execute()

    Column {
        x: Theme.inset
        width: parent.width - 2 * x
        spacing: Theme.margin

        Rectangle {
            width: parent.width
            height: 176
            radius: Theme.radius
            color: Theme.paper
            border { width: 1; color: Theme.outline }

            Rectangle { x: Theme.wide; y: 136; width: parent.width - 2 * x; height: 1; color: "#c3caca" }
            InkInput {
                objectName: "pad"
                anchors.fill: parent
                strokeThickness: 5
                data: form.viewModel.pathData // qmllint disable
                onEdited: data => form.viewModel.pathData = data
                onWidthChanged: form.viewModel.width = width
                onHeightChanged: form.viewModel.height = height
            }
        }
        Row {
            width: parent.width
            spacing: Theme.inset

            Field {
                width: (parent.width - Theme.inset) / 2
                label: "Name (required)"
                TextBox {
                    objectName: "name"
                    width: parent.width
                    focus: true
                    value: form.viewModel.name
                    onTextEdited: form.viewModel.name = text
                }
            }
            Field {
                width: (parent.width - Theme.inset) / 2
                label: "Company or purpose (required)"
                TextBox {
                    objectName: "company"
                    width: parent.width
                    value: form.viewModel.company
                    onTextEdited: form.viewModel.company = text
                }
            }
        }
    }
}
