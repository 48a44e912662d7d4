import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Screen while no document is open: recent files, and on the left the commands to open others.
Rectangle {
    id: screen

    required property LandingViewModel viewModel
    readonly property bool isNarrow: width < 700

    color: Theme.desk

    component Entry: ListItem { width: parent?.width ?? 0 }

    Surface {
        id: side
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom; margins: Theme.gap }
        width: screen.isNarrow ? 220 : Theme.sidePanel

        Row {
            x: Theme.gap + Theme.inset
            y: Theme.wide
            spacing: Theme.inset

            Rectangle {
                width: 44
                height: 44
                radius: 22
                color: Theme.discClosed
                IconPresenter { anchors.centerIn: parent; name: "Logo"; size: 28; color: Theme.ringInk }
            }
            Label { height: 44; text: "Quillmark"; font { pixelSize: Theme.headline; weight: Font.DemiBold } }
        }
        Column {
            x: Theme.gap
            y: 100
            width: parent.width - 2 * Theme.gap
            spacing: Theme.hair

            PushButton {
                objectName: "open"
                focus: true
                x: Theme.inset
                width: parent.width - 2 * Theme.inset
                primary: true
                icon.name: "Open"
                text: "Open file"
                command: screen.viewModel.commandOpenFilesBrowser
            }
            Item { width: 1; height: Theme.inset }
            Entry {
                objectName: "explore"
                icon.name: "Folder"
                text: "Files and new documents"
                command: screen.viewModel.commandShowExplorer
            }
        }
        Column {
            anchors { bottom: parent.bottom; bottomMargin: Theme.gap }
            x: Theme.gap
            width: parent.width - 2 * Theme.gap
            spacing: Theme.hair

            Entry { objectName: "settings"; icon.name: "Settings"; text: "Settings"; command: screen.viewModel.commandShowSettings }
            Entry { objectName: "tour"; icon.name: "Tour"; text: "Take the tour"; command: screen.viewModel.commandWalkthrough }
            Entry {
                objectName: "help"
                visible: screen.viewModel.commandShowHelp.isEnabled
                icon.name: "Help"
                text: "Help"
                command: screen.viewModel.commandShowHelp
            }
        }
    }

    Item {
        anchors {
            left: side.right
            leftMargin: Theme.wide
            right: parent.right
            rightMargin: Theme.gap
            top: parent.top
            bottom: parent.bottom
        }

        Label {
            visible: recent.count > 0
            x: Theme.inset
            y: Theme.wide + Theme.gap
            height: Theme.control
            text: "Recent Files"
            font { pixelSize: Theme.headline; weight: Font.DemiBold }
            Accessible.role: Accessible.Heading
        }
        RecentItems {
            id: recent
            objectName: "recent"
            anchors { fill: parent; topMargin: 92 }
            files: screen.viewModel.recentItems
            onPressed: file => screen.viewModel.commandOpen.execute(file)
            onChosen: file => screen.viewModel.commandOpen.execute(file)
        }
        EmptyStateIllustration { anchors.centerIn: parent; visible: recent.count === 0 && parent.width > width }
    }
}
