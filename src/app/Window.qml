import QtQuick
import QtQuick.Controls
import QtQuick.Layouts
import Quillmark.App
import Quillmark.Viewer

ApplicationWindow {
    id: window

    required property Program program

    width: 1200
    height: 900
    visible: true
    title: program.title

    // The keys keep turning the pages after a click.
    component Tool: ToolButton { focusPolicy: Qt.TabFocus }

    header: ToolBar {
        RowLayout {
            anchors.fill: parent

            Tool { text: qsTr("Open"); onClicked: window.program.commandOpen.execute() }
            Tool { text: qsTr("Save"); onClicked: window.program.commandSave.execute() }
            ToolSeparator { }
            Tool { text: qsTr("Undo"); onClicked: window.program.commandUndo.execute() }
            Tool { text: qsTr("Redo"); onClicked: window.program.commandRedo.execute() }
            ToolSeparator { }
            Tool {
                text: qsTr("Hand")
                checked: window.program.toolType === ToolType.Pan
                onClicked: window.program.commandSelectTool.execute(ToolType.Pan)
            }
            Tool {
                text: qsTr("Pen 1")
                checked: window.program.toolType === ToolType.Pen1
                onClicked: window.program.commandSelectTool.execute(ToolType.Pen1)
            }
            Tool {
                text: qsTr("Pen 2")
                checked: window.program.toolType === ToolType.Pen2
                onClicked: window.program.commandSelectTool.execute(ToolType.Pen2)
            }
            Tool {
                text: qsTr("Eraser")
                checked: window.program.toolType === ToolType.Eraser
                onClicked: window.program.commandSelectTool.execute(ToolType.Eraser)
            }
            Item { Layout.fillWidth: true }
            ComboBox {
                model: [qsTr("Single page"), qsTr("Continuous"), qsTr("Double page"), qsTr("Double continuous"), qsTr("Cover page"), qsTr("Cover continuous")]
                currentIndex: 1
                implicitContentWidthPolicy: ComboBox.WidestText
                popup.onClosed: viewer.forceActiveFocus()
                onActivated: index => window.program.commandSetLayout.execute(index + 1)
            }
            ComboBox {
                model: [qsTr("Fit page"), qsTr("Fit width"), qsTr("Keep zoom"), qsTr("Fit height"), qsTr("Fit all")]
                currentIndex: 1
                popup.onClosed: viewer.forceActiveFocus()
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
                focusPolicy: Qt.TabFocus
                onClicked: window.program.commandSelectDocument.execute(index) // qmllint disable unqualified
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

    Shortcut { sequence: "Ctrl+Z"; onActivated: window.program.commandUndo.execute() }
    Shortcut { sequence: "Ctrl+Shift+Z"; onActivated: window.program.commandRedo.execute() }
    Shortcut { sequence: "Ctrl+S"; onActivated: window.program.commandSave.execute() }
    Shortcut { sequence: "Ctrl+O"; onActivated: window.program.commandOpen.execute() }
    Shortcut {
        sequence: "Ctrl+W"
        enabled: window.program.selectedIndex >= 0
        onActivated: window.program.commandCloseDocument.execute(window.program.selectedIndex)
    }
}
