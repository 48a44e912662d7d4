import QtQuick
import QtQuick.Controls
import QtQuick.Layouts
import Quillmark.App
import Quillmark.Framework
import Quillmark.Viewer

ApplicationWindow {
    id: window

    required property Program program

    width: 1200
    height: 900
    visible: true
    title: program.title

    header: ToolBar {
        RowLayout {
            anchors.fill: parent

            ToolButton { text: qsTr("Open"); onClicked: window.program.commandOpen.execute() }
            ToolButton { text: qsTr("Save"); onClicked: window.program.commandSave.execute() }
            ToolSeparator { }
            ToolButton { text: qsTr("Undo"); onClicked: window.program.commandUndo.execute() }
            ToolButton { text: qsTr("Redo"); onClicked: window.program.commandRedo.execute() }
            ToolSeparator { }
            Repeater {
                model: [
                    { label: qsTr("Hand"), type: 4 },
                    { label: qsTr("Pen"), type: 2 },
                    { label: qsTr("Highlighter"), type: 3 },
                    { label: qsTr("Eraser"), type: 5 }
                ]
                delegate: ToolButton {
                    required property var modelData
                    text: modelData.label
                    checked: window.program.toolType === modelData.type
                    onClicked: window.program.commandSelectTool.execute(modelData.type)
                }
            }
            Item { Layout.fillWidth: true }
            ComboBox {
                model: [qsTr("Single page"), qsTr("Continuous"), qsTr("Double page"), qsTr("Double continuous"), qsTr("Cover page"), qsTr("Cover continuous")]
                currentIndex: 1
                onActivated: index => window.program.commandSetLayout.execute(index + 1)
            }
            ComboBox {
                model: [qsTr("Fit page"), qsTr("Fit width"), qsTr("Keep zoom"), qsTr("Fit height"), qsTr("Fit all")]
                currentIndex: 1
                onActivated: index => window.program.commandSetFit.execute(index)
            }
        }
    }

    TabBar {
        id: tabs
        width: parent.width
        visible: count > 1
        height: visible ? implicitHeight : 0
        currentIndex: window.program.selectedIndex

        Repeater {
            model: window.program.documentNames
            delegate: TabButton {
                required property string modelData
                required property int index
                text: modelData
                onClicked: window.program.commandSelectDocument.execute(index)
            }
        }
    }

    Rectangle {
        anchors.fill: viewer
        color: "#dcdcdc"
    }

    DocumentViewer {
        id: viewer
        anchors { top: tabs.bottom; left: parent.left; right: parent.right; bottom: parent.bottom }
        focus: true
        Component.onCompleted: window.program.show(viewer)
    }

    Shortcut { sequences: [StandardKey.Undo]; onActivated: window.program.commandUndo.execute() }
    Shortcut { sequences: [StandardKey.Redo]; onActivated: window.program.commandRedo.execute() }
    Shortcut { sequences: [StandardKey.Save]; onActivated: window.program.commandSave.execute() }
    Shortcut { sequences: [StandardKey.Open]; onActivated: window.program.commandOpen.execute() }
}
