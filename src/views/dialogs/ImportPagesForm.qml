import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

DialogFrame {
    id: dialog

    required property ImportPagesFormViewModel viewModel
    readonly property bool isOpen: viewModel.pages.count > 0

    about: viewModel.fileName
    title: viewModel.formTitle
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton {
            objectName: "import"
            text: dialog.viewModel.importButtonLabel
            primary: true
            focus: dialog.isOpen
            command: dialog.viewModel.commandImport
            FormSubmit { }
        }
    ]
    asides: IconButton {
        visible: dialog.isOpen
        icon.name: "Open"
        text: "Choose another document"
        command: dialog.viewModel.commandPickDocument
    }

    PushButton {
        objectName: "pick"
        x: Theme.inset
        visible: !dialog.isOpen
        focus: !dialog.isOpen
        icon.name: "Open"
        text: "Choose a document"
        command: dialog.viewModel.commandPickDocument
    }

    // qmllint disable
    Shortcut { sequences: [StandardKey.SelectAll]; enabled: dialog.isOpen; onActivated: list.selection.selectAll() }
    ItemList {
        id: list
        // Called for the Enter key. Imports the selected pages or, if there are none, selects the focused page.
        function submit(index: int) { selection.count > 0 ? dialog.viewModel.commandImport.execute() : press(index) }

        objectName: "pages"
        width: parent.width
        height: Math.min(2 * itemHeight, Math.max(itemHeight, dialog.height - 340))
        visible: dialog.isOpen
        items: dialog.viewModel.pages
        selectedItems: dialog.viewModel.selectedPages
        isMultiple: true
        itemWidth: Math.floor(width / 3)
        itemHeight: itemWidth + 15

        delegate: ImageListItem {
            required property int index
            required property IThumbVM item
            width: list.cellWidth
            height: list.itemHeight
            title: item.pageNumber
            Accessible.name: "Page " + title
            imageSize: item.imageSize
            imageHandler: item.createThumbnailHandler
            subject: item
            isSelected: list.isSelected(item)
            choosing: true
            onClicked: list.press(index)
            Keys.onReturnPressed: list.submit(index)
            Keys.onEnterPressed: list.submit(index)
        }
    }
    // qmllint enable
    SelectionTabs { objectName: "placement"; width: parent.width; selection: dialog.viewModel.selectedPlacement }
}
