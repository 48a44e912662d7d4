import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Row for a user setting with several values.
SettingRow {
    id: row

    required property SettingOptions options

    Choice {
        width: Math.min(280, row.width / 2)
        model: row.options.texts
        value: row.options.text
        Accessible.name: row.text
        onEdited: text => row.options.text = text
    }
}
