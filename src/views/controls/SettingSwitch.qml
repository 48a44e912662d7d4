import QtQuick.Controls
import Quillmark.Presentation

// One of the user's settings that is on or off.
Switch {
    required property Observable setting

    checked: setting.value
    onToggled: setting.value = checked
}
