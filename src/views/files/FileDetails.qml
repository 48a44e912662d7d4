import QtQuick
import QtQuick.Templates as T
import QtQuick.Layouts
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Details of the selected file: its first page, its properties, and the commands for it.
Flickable {
    id: details

    required property FileViewModel viewModel
    readonly property bool isPinning: viewModel.pinningState === LoadingState.Loading

    implicitWidth: 300
    contentHeight: column.height
    clip: true
    T.ScrollBar.vertical: ScrollBar { }
    boundsBehavior: Flickable.StopAtBounds

    component Fact: Label { Layout.fillWidth: true; elide: Text.ElideMiddle }
    component Word: Label { muted: true; Layout.alignment: Qt.AlignTop }

    Column {
        id: column
        x: Theme.margin
        width: parent.width - 2 * Theme.margin
        spacing: Theme.gap

        ImageListItem {
            x: -Theme.gap
            width: parent.width
            height: 340
            atLeft: true
            isFramedByPicture: true
            hoverEnabled: false
            subject: details.viewModel
            imageHandler: details.viewModel.createThumbnailHandler // qmllint disable
            onDoubleClicked: details.viewModel.commandOpen.execute()
        }
        Label {
            objectName: "name"
            width: parent.width
            text: details.viewModel.name
            wrapMode: Text.Wrap
            font { pixelSize: Theme.title; weight: Font.DemiBold }
        }
        GridLayout {
            width: parent.width
            columns: 2
            columnSpacing: Theme.margin
            rowSpacing: Theme.tight

            Word { text: "Folder" }
            Fact { text: details.viewModel.folder }
            Word { text: "Size" }
            Fact { objectName: "size"; text: details.viewModel.sizeText }
            Word { text: "Modified" }
            Fact { text: details.viewModel.modifiedText }
            Word { text: "Created" }
            Fact { text: details.viewModel.createdText }
        }
        Item { width: 1; height: Theme.tight }
        Flow {
            width: parent.width
            spacing: Theme.gap

            PushButton { objectName: "open"; primary: true; text: "Open"; command: details.viewModel.commandOpen }
            PushButton {
                objectName: "pin"
                readonly property bool isPinned: details.viewModel.commandUnpin.isEnabled
                visible: !details.viewModel.isImage
                icon.name: isPinned ? "Unpin" : "Pin"
                text: isPinned ? "Remove shortcut" : "Add shortcut"
                enabled: !details.isPinning
                command: isPinned ? details.viewModel.commandUnpin : details.viewModel.commandPin
            }
        }
    }
}
