import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Tabs to choose one of two to four names.
Row {
    id: tabs

    required property Selection selection

    Repeater {
        model: tabs.selection.names

        // qmllint disable unqualified
        delegate: Tab {
            required property int index
            required property string modelData
            width: tabs.width / tabs.selection.names.length
            text: modelData
            checked: tabs.selection.index === index
            onClicked: tabs.selection.index = index
        }
        // qmllint enable unqualified
    }
}
