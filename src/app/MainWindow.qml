import QtQuick
import QtQuick.Window
import Quillmark.App
import Quillmark.Toolkit
import Quillmark.Viewer

Window {
    id: window

    required property Program program
    readonly property bool isEmpty: program.documentNames.length === 0

    width: 1200
    height: 900
    minimumWidth: 500
    minimumHeight: 500
    visible: true
    title: program.title
    color: Theme.desk

    // The keys keep turning the pages after a click.
    component Action: IconButton {
        width: 48
        focusPolicy: Qt.TabFocus
    }
    // qmllint disable unqualified
    component ToolButton: Action {
        required property int type
        checked: window.program.toolType === type
        onClicked: window.program.commandSelectTool.execute(type)
    }
    component LayoutButton: Action {
        required property int mode
        checked: viewer.docLayoutMode === mode
        onClicked: window.program.commandSetLayout.execute(mode)
    }
    component FitButton: Action {
        required property int mode
        checked: viewer.fitMode === mode
        onClicked: window.program.commandSetFit.execute(mode)
    }
    // qmllint enable unqualified
    component Group: Label {
        muted: true
        font { pixelSize: Theme.caption; weight: Font.DemiBold }
    }

    DocumentViewer {
        id: viewer
        anchors {
            fill: parent
            topMargin: tabs.visible ? tabs.height + 2 * Theme.gap : 0
            leftMargin: Theme.rail + 2 * Theme.gap
            rightMargin: Theme.rail + 2 * Theme.gap
        }
        focus: true
        Component.onCompleted: window.program.show(viewer)
    }

    Surface {
        anchors { left: parent.left; verticalCenter: parent.verticalCenter; margins: Theme.gap }
        visible: !window.isEmpty
        width: Theme.rail
        height: actions.height + 2 * Theme.tight

        Column {
            id: actions
            x: Theme.tight
            y: Theme.tight

            Action { icon.name: "Open"; text: qsTr("Open"); command: window.program.commandOpen }
            Action { icon.name: "Save"; text: qsTr("Save"); command: window.program.commandSave }
            Action { icon.name: "Undo"; text: qsTr("Undo"); command: window.program.commandUndo }
            Action { icon.name: "Redo"; text: qsTr("Redo"); command: window.program.commandRedo }
            Action {
                id: layoutButton
                icon.name: "ViewAndLayout"
                text: qsTr("Layout and fit")
                checked: layoutSheet.visible
                onClicked: layoutSheet.visible ? layoutSheet.close() : layoutSheet.open()

                Flyout {
                    id: layoutSheet
                    x: parent.width + Theme.inset
                    padding: Theme.inset
                    onClosed: viewer.forceActiveFocus()

                    contentItem: Column {
                        spacing: Theme.gap

                        Group { text: qsTr("Layout") }
                        Row {
                            LayoutButton { mode: DocLayoutMode.Single; icon.name: "LayoutSingle"; text: qsTr("Single page") }
                            LayoutButton { mode: DocLayoutMode.SingleContinuous; icon.name: "LayoutSingleContinuous"; text: qsTr("Continuous") }
                            LayoutButton { mode: DocLayoutMode.Double; icon.name: "LayoutDouble"; text: qsTr("Double page") }
                            LayoutButton { mode: DocLayoutMode.DoubleContinuous; icon.name: "LayoutDoubleContinuous"; text: qsTr("Double continuous") }
                            LayoutButton { mode: DocLayoutMode.Cover; icon.name: "LayoutCover"; text: qsTr("Cover page") }
                            LayoutButton { mode: DocLayoutMode.CoverContinuous; icon.name: "LayoutCoverContinuous"; text: qsTr("Cover continuous") }
                        }
                        Group { text: qsTr("Fit") }
                        Row {
                            FitButton { mode: PageFitMode.FitPage; icon.name: "FitPage"; text: qsTr("Fit page") }
                            FitButton { mode: PageFitMode.FitWidth; icon.name: "FitWidth"; text: qsTr("Fit width") }
                            FitButton { mode: PageFitMode.FitHeight; icon.name: "FitHeight"; text: qsTr("Fit height") }
                            FitButton { mode: PageFitMode.FitAll; icon.name: "FitAll"; text: qsTr("Fit all") }
                            FitButton { mode: PageFitMode.Zoom; icon.name: "KeepZoom"; text: qsTr("Keep zoom") }
                        }
                    }
                }
            }
        }
    }

    Surface {
        anchors { right: parent.right; verticalCenter: parent.verticalCenter; margins: Theme.gap }
        visible: !window.isEmpty
        width: Theme.rail
        height: tools.height + 2 * Theme.tight

        Column {
            id: tools
            x: Theme.tight
            y: Theme.tight

            ToolButton { type: ToolType.Pan; icon.name: "ToolPan"; text: qsTr("Pan") }
            ToolButton { type: ToolType.Pen1; icon.name: "ToolPen"; text: qsTr("Pen") }
            ToolButton { type: ToolType.Pen2; icon.name: "ToolTextHighlight"; text: qsTr("Pen 2") }
            ToolButton { type: ToolType.Eraser; icon.name: "ToolEraser"; text: qsTr("Eraser") }
        }
    }

    Surface {
        id: tabs
        anchors { top: parent.top; topMargin: Theme.gap; horizontalCenter: parent.horizontalCenter }
        visible: window.program.documentNames.length > 1
        width: Math.min(names.width + 2 * Theme.tight, parent.width - 2 * Theme.gap)
        height: Theme.control
        clip: names.width > width

        Row {
            id: names
            x: Theme.tight

            Repeater {
                model: window.program.documentNames

                // qmllint disable unqualified
                delegate: Tab {
                    required property string modelData
                    required property int index
                    width: Math.min(implicitWidth, 240)
                    text: modelData
                    checked: index === window.program.selectedIndex
                    focusPolicy: Qt.TabFocus
                    onClicked: window.program.commandSelectDocument.execute(index)
                }
                // qmllint enable unqualified
            }
        }
    }

    Column {
        anchors.centerIn: parent
        visible: window.isEmpty
        spacing: Theme.wide

        IconPresenter { anchors.horizontalCenter: parent.horizontalCenter; name: "Logo"; size: 72; color: Theme.accent }
        Label {
            anchors.horizontalCenter: parent.horizontalCenter
            text: qsTr("Read a PDF, and write on it as on paper")
            font.pixelSize: Theme.title
        }
        PushButton {
            anchors.horizontalCenter: parent.horizontalCenter
            text: qsTr("Open a file")
            icon.name: "Open"
            primary: true
            command: window.program.commandOpen
        }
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
