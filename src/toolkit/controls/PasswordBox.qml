import QtQuick
import Quillmark.Toolkit

// For a password, which can be looked at while it is typed.
TextBox {
    id: control

    readonly property string name: "Password" // for those who only hear it: Qt keeps `Accessible.name` to itself here

    rightPadding: Theme.control
    echoMode: show.checked ? TextInput.Normal : TextInput.Password
    inputMethodHints: Qt.ImhHiddenText | Qt.ImhSensitiveData | Qt.ImhNoPredictiveText | Qt.ImhNoAutoUppercase
    passwordCharacter: "•"
    onWrongChanged: if (wrong) forceActiveFocus() // to try another one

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
