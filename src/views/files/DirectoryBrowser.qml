import QtQuick
import Quillmark.Presentation
import Quillmark.Views

// Content of a folder, and next to it the selected subfolder or file.
Row {
    id: browser

    required property DirectoryViewModel viewModel

    FolderColumn {
        objectName: "items"
        items: browser.viewModel.parts
        scrollKey: browser.viewModel.folder + "/" + browser.viewModel.name
        onChosen: item => (item as FileViewModel)?.commandOpen.execute()
    }
    ViewRegion { height: parent?.height ?? 0; viewModel: browser.viewModel.parts.selectedItem.value }
}
