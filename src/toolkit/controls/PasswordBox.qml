import QtQuick
import Quillmark.Toolkit

// A password field with a button that shows the password.
TextBox {
    id: control

    readonly property string name: "Password" // accessible name; Qt ignores `Accessible.name` of password fields

    rightPadding: Theme.control
    echoMode: show.checked ? TextInput.Normal : TextInput.Password
    inputMethodHints: Qt.ImhHiddenText | Qt.ImhSensitiveData | Qt.ImhNoPredictiveText | Qt.ImhNoAutoUppercase
    passwordCharacter: "•"
    onWrongChanged: if (wrong) forceActiveFocus() // so that the user can type another password

    IconButton {
        id: show
        anchors.right: parent.right
        icon.name: checked ? "Hide" : "Show"
        iconSize: Theme.iconSmall
        text: "Show password"
        checkable: true
        ink: Theme.textMuted
    }
}
