import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Asks for the password of a protected document, in place of its pages.
FocusScope {
    id: form

    required property DocVM viewModel

    implicitWidth: 360
    implicitHeight: column.implicitHeight

    Form { }
    Column {
        id: column
        width: parent.width
        spacing: Theme.margin

        IconPresenter { anchors.horizontalCenter: parent.horizontalCenter; name: "Locked"; size: 48; color: Theme.textMuted }
        Label {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            text: "“%1” is protected".arg(form.viewModel.name)
            font.pixelSize: Theme.title
            wrapMode: Text.Wrap
        }
        Field {
            width: parent.width
            label: "Password"
            error: form.viewModel.isPasswordOk ? "" : "Wrong password. Please try again."

            PasswordBox {
                objectName: "password"
                width: parent.width
                focus: true
                wrong: !form.viewModel.isPasswordOk
                text: form.viewModel.password
                onTextEdited: form.viewModel.password = text
            }
        }
        PushButton {
            objectName: "unlock"
            anchors.horizontalCenter: parent.horizontalCenter
            text: "Unlock"
            primary: true
            command: form.viewModel.commandUnlock
            FormSubmit { }
        }
    }
}
