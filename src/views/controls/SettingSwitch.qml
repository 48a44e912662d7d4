import Quillmark.Presentation
import Quillmark.Toolkit

// Switch for a user setting that is on or off.
Toggle {
    id: control

    required property Observable setting

    checked: setting.value
    onEdited: value => control.setting.value = value
}
