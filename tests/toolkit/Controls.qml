import QtQuick
import Quillmark.Toolkit

// Shows every control in each of its states.
Rectangle {
    id: page

    property bool refused: true // simulates a view model that rejects all changes
    property string edits

    width: 1240
    height: 880
    color: Theme.panel

    component Head: Label {
        muted: true
        font { pixelSize: Theme.caption; weight: Font.DemiBold }
        topPadding: Theme.inset
        bottomPadding: Theme.gap
    }

    Column {
        x: Theme.wide
        y: Theme.gap

        Head { text: "Buttons: primary, normal, dangerous, disabled, focused" }
        Row {
            spacing: Theme.inset
            PushButton { text: "Save"; primary: true }
            PushButton { text: "Cancel" }
            PushButton { text: "Print"; icon.name: "Print" }
            PushButton { text: "Delete"; dangerous: true; primary: true }
            PushButton { text: "Off"; enabled: false }
            PushButton { objectName: "focused"; text: "Focus" }
        }
        Head { text: "Icon buttons: normal, pressed, checked, disabled" }
        Row {
            IconButton { icon.name: "ToolPen"; text: "Pen" }
            IconButton { icon.name: "ToolTextHighlight"; text: "Marker"; down: true }
            IconButton { icon.name: "ToolEraser"; text: "Eraser"; checked: true }
            IconButton { icon.name: "Undo"; text: "Undo"; enabled: false }
            IconButton { objectName: "drawn"; icon.name: "Protractor"; text: "Protractor" }
            IconButton { icon.name: "PatternNotebookPitman"; text: "Paper" }
        }
        Head { text: "Tabs" }
        Row {
            Tab { text: "Bookmarks"; checked: true; width: 110 }
            Tab { objectName: "tab"; text: "History"; width: 100 }
            Tab { text: "Search"; width: 100; enabled: false }
        }
        Row {
            spacing: 2 * Theme.wide
            Column {
                Head { text: "Text fields: empty, filled, invalid, disabled" }
                Column {
                    spacing: Theme.gap
                    TextBox { width: 290; placeholderText: "Name of the signature" }
                    TextBox { objectName: "box"; width: 290; value: "Garden plan"; onEdited: value => page.edits += value }
                    Field {
                        width: 290
                        label: "Pages"
                        error: "The document has 12 pages"
                        TextBox { width: 290; text: "300"; wrong: true }
                    }
                    TextBox { width: 290; text: "Off"; enabled: false }
                }
                Head { text: "Sliders: one value, several values, opacity, disabled" }
                ValueSlider { objectName: "slider"; width: 290; from: 1; to: 20; value: 7; onMoved: value => page.edits += value }
                ValueSlider { width: 290; from: 1; to: 20; value: 12; hasSeveralValues: true }
                ValueSlider { width: 290; from: 0; to: 100; value: 60; unit: "%"; fading: true; tint: Theme.selection }
                ValueSlider { width: 290; from: 1; to: 20; value: 3; enabled: false }
            }
            Column {
                Head { text: "Rows: icon, two lines, checked, button, disabled" }
                ListItem { width: 290; icon.name: "Folder"; text: "Documents" }
                ListItem {
                    width: 290
                    icon.name: "File"
                    text: "Lease agreement"
                    detail: "Yesterday"
                    checked: true
                    IconButton { icon.name: "More"; text: "More" }
                }
                ListItem { width: 290; icon.name: "Settings"; text: "Settings"; enabled: false }
                TreeItem { width: 290; text: "Chapter 1"; branch: true; open: true }
                TreeItem { width: 290; text: "Section 1.1"; level: 1 }
                Head { text: "Switches and check boxes: on, off, disabled" }
                Toggle {
                    objectName: "toggle"
                    width: 290
                    text: "Night mode"
                    checked: page.refused
                    onEdited: value => page.edits += value
                }
                Toggle { width: 290; text: "Show annotations" }
                Toggle { width: 290; text: "Not now"; enabled: false }
                CheckField { objectName: "tick"; text: "Smaller file"; checked: page.refused }
                CheckField { text: "Some of them"; checkState: Qt.PartiallyChecked }
                CheckField { text: "Not now"; enabled: false }
            }
            Column {
                Head { text: "Combo boxes and numbers" }
                Choice {
                    objectName: "choice"
                    width: 200
                    model: ["A3", "A4", "Letter"]
                    value: "A4"
                    onEdited: value => page.edits += value
                }
                Item { width: 1; height: Theme.gap }
                NumericTextBox { objectName: "number"; width: 200; from: 1; to: 500; value: 10 }
                Head { text: "Colors" }
                Row {
                    Swatch { value: "#ff4f68"; text: "Red" }
                    Swatch { objectName: "swatch"; value: "#3676f5"; text: "Blue"; checked: page.refused }
                    Swatch { value: "#000000"; text: "Black" }
                    Swatch { value: "#ffffff"; text: "White" }
                }
                Head { text: "Sidebar: entries, buttons, switches" }
                Row {
                    SidebarMenuItem { icon.name: "Tabs"; text: "Documents"; checked: true }
                    SidebarMenuItem { icon.name: "Pages"; text: "Pages" }
                    SidebarToggle { icon.name: "Pin"; text: "Pin"; checked: true }
                    SidebarToggle { icon.name: "Pin"; text: "Pin"; enabled: false }
                }
                SidebarButton { objectName: "sidebar"; width: 200; icon.name: "Save"; label: "Save and close"; showArrow: true }
                SidebarButton { width: 200; icon.name: "Print"; label: "Print"; enabled: false }
                Head { text: "Toolbar and value display" }
                ToolStrip {
                    IconButton { icon.name: "Copy"; text: "Copy" }
                    IconButton { icon.name: "Delete"; text: "Delete"; ink: Theme.danger }
                }
                Item { width: 1; height: Theme.margin }
                ValueDisplay { text: "120 %" }
                Item { width: 1; height: Theme.margin }
            }
            Column {
                Head { text: "Thumbnails: selected, excluded, loading" }
                ImageListItem {
                    objectName: "picture"
                    title: "Garden plan"
                    description: "12 pages"
                    isSelected: true
                    optionsFlyout: Flyout { }
                }
                ImageListItem { title: "2"; isIncluded: false; imageRotation: 90 }
                LoadingAnimation { running: false }
            }
        }
    }
    DialogFrame {
        objectName: "dialog"
        anchors.fill: parent
        visible: false
        title: "Sure?"
        buttons: PushButton { text: "Yes"; primary: true }
    }
}
