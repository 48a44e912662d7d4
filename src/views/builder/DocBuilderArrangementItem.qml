import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// List item for one of the files that are combined. A bar at its edge marks a file whose pages are among the visible
// thumbnails.
FileListItem {
    id: block

    required property DocBuilderArrangementVM viewModel
    required property Command commandDelete

    name: viewModel.fileName
    detail: viewModel.summary
    within: viewModel.hasSelectedPage
    onHoveredChanged: viewModel.isHovering = hovered
    // qmllint disable unqualified
    picture: Component {
        ImageAsync {
            id: sheet
            width: 44
            height: 62
            subject: block.viewModel
            imageHandler: block.viewModel.createThumbnailHandler
            stretch: ImageAsync.Uniform

            Rectangle { // outline for white paper on a white panel
                anchors.centerIn: parent
                width: sheet.actualPixelWidth / Screen.devicePixelRatio
                height: sheet.actualPixelHeight / Screen.devicePixelRatio
                color: "transparent"
                border { width: 1; color: Theme.line }
            }
        }
    }
    // qmllint enable unqualified

    Rectangle {
        parent: block
        anchors.verticalCenter: parent.verticalCenter
        visible: block.viewModel.visiblePageState !== HasVisiblePageState.NoneVisible
        width: block.viewModel.visiblePageState === HasVisiblePageState.HasVisibleHover ? 5 : 3
        height: parent.height - 3 * Theme.gap
        radius: width / 2
        color: Theme.accent
    }
    Grid {
        columns: block.width < 240 ? 1 : 2

        IconButton {
            id: filter
            objectName: "filter"
            icon.name: "Filter"
            text: "Choose pages"
            command: block.viewModel.commandOpenFilterOptions
        }
        IconButton {
            objectName: "remove"
            icon.name: "Close"
            text: "Remove"
            command: block.commandDelete
            commandParameter: block.viewModel
        }
    }

    Connections {
        target: block.viewModel
        function onFilterFormClosed() { Qt.callLater(filter.forceActiveFocus) } // qmllint disable
    }
}
