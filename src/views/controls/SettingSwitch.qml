import Quillmark.Presentation
import Quillmark.Toolkit

// One of the user's settings that is on or off.
Toggle {
    id: control

    required property Observable setting

    checked: setting.value
    onEdited: value => control.setting.value = value
}
