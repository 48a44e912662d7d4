import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Document builder, which combines pages of several files into a new document. The list on the left has an item for
// each file. Next to it are the thumbnails of all pages.
ScreenFrame {
    id: screen

    required property DocBuilderVM viewModel
    readonly property bool isNarrow: width < 600 // the list of files is above the pages

    color: Theme.desk
    title: isNarrow && viewModel.hasArrangement ? "" : "Document builder" // leaves room for the title field
    onBack: viewModel.commandExit.execute()
    actions: [
        TextBox {
            objectName: "title"
            width: Math.min(280, screen.width / (screen.isNarrow ? 2 : 4))
            visible: screen.viewModel.hasArrangement
            Accessible.name: "Title"
            value: screen.viewModel.newDocumentTitle
            onEdited: value => screen.viewModel.newDocumentTitle = value
        },
        PushButton { objectName: "build"; primary: true; text: "Create"; command: screen.viewModel.commandBuildDocument }
    ]

    DocBuilderCode { id: code; viewModel: screen.viewModel; thumbs: thumbs.code }
    Connections {
        target: thumbs.code
        function onVisiblePagesChanged() { code.markVisiblePages() }
    }
    Connections {
        target: screen.viewModel.arrangements
        function onCountChanged() { Qt.callLater(code.markVisiblePages) } // qmllint disable
    }

    Surface {
        id: side
        x: Theme.gap
        width: screen.isNarrow ? parent.width - 2 * Theme.gap : screen.width < 800 ? 240 : Theme.sidePanel
        height: screen.isNarrow ? Math.min(blocks.contentHeight + add.height + 3 * Theme.gap, 0.4 * parent.height)
                                : parent.height - Theme.gap

        // qmllint disable
        ItemList {
            id: blocks
            objectName: "arrangements"
            x: Theme.gap
            y: Theme.gap
            width: parent.width - 2 * Theme.gap
            readonly property real contentHeight: itemHeight * screen.viewModel.arrangements.count
            height: Math.min(contentHeight, parent.height - add.height - 3 * Theme.gap)
            items: screen.viewModel.arrangements
            itemHeight: 86
            canReorder: true
            onReordering: code.rememberOrder()
            onReordered: code.reorder()

            delegate: DocBuilderArrangementItem {
                required property int index
                required property DocBuilderArrangementVM item
                width: blocks.cellWidth
                height: blocks.itemHeight
                viewModel: item
                commandDelete: screen.viewModel.commandDeleteArrangement
                opacity: blocks.isItemDragged(index) ? 0.3 : 1
                onClicked: blocks.isLongPressed || thumbs.scrollTo(code.firstPageOf(item))
            }
        }
        // qmllint enable
        ListItem {
            id: add
            objectName: "add"
            x: Theme.gap
            y: blocks.height + Theme.gap
            width: parent.width - 2 * Theme.gap
            icon.name: "Add"
            text: "Add documents"
            command: screen.viewModel.commandPickFile
        }
    }

    ThumbView {
        id: thumbs
        objectName: "thumbs"
        anchors {
            fill: parent
            topMargin: screen.isNarrow ? side.height + Theme.gap : 0
            leftMargin: Theme.margin + (screen.isNarrow ? 0 : side.width + 2 * Theme.gap)
            rightMargin: Theme.margin
        }
        visible: screen.viewModel.hasArrangement
        focus: visible
        zoom: screen.width < 800 ? 100 : 121 // shows two pages side by side even in a narrow window
        showsFiles: true
        pages: screen.viewModel.pages
        isToolbarVisible: screen.viewModel.hasArrangement
        commandRotatePages: screen.viewModel.commandRotatePages
        commandDuplicatePages: screen.viewModel.commandDuplicatePages
        commandDeletePages: screen.viewModel.commandDiscardPages
        commandPageReorder: screen.viewModel.commandPageReorder
    }
    Column {
        anchors.centerIn: thumbs
        width: Math.min(420, thumbs.width)
        visible: !screen.viewModel.hasArrangement
        spacing: Theme.margin

        Label {
            width: parent.width
            text: "Combine pages from several documents into a new one."
            muted: true
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignHCenter
        }
        PushButton {
            objectName: "addFirst"
            anchors.horizontalCenter: parent.horizontalCenter
            focus: visible
            primary: true
            icon.name: "Add"
            text: "Add documents"
            command: screen.viewModel.commandPickFile
        }
    }
}
