import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// Table with the properties of the document and of its file, such as the title, the author and the size.
Column {
    id: panel

    required property DocVM viewModel

    component Fact: Row {
        property alias name: name.text
        property alias value: value.text

        width: parent.width
        visible: value.text.trim() !== "" // many files name their author " "
        spacing: Theme.gap
        Label { id: name; width: 72; muted: true }
        Label {
            id: value
            objectName: "value"
            width: parent.width - name.width - parent.spacing
            wrapMode: Text.Wrap
            maximumLineCount: 3
        }
    }

    spacing: Theme.gap

    Fact { objectName: "name"; name: "Name"; value: panel.viewModel.name }
    Fact { objectName: "folder"; name: "Folder"; value: panel.viewModel.fileFolder }
    Fact { objectName: "size"; name: "Size"; value: panel.viewModel.fileSizeText }
    Fact { objectName: "pages"; name: "Pages"; value: panel.viewModel.pageCount }
    Fact { objectName: "title"; name: "Title"; value: panel.viewModel.documentTitle }
    Fact { objectName: "author"; name: "Author"; value: panel.viewModel.docAuthor }
    Fact { objectName: "created"; name: "Created"; value: panel.viewModel.dateCreatedText }
    Fact { objectName: "changed"; name: "Modified"; value: panel.viewModel.dateModifiedText }
    Fact { objectName: "password"; name: "Password"; value: panel.viewModel.isPasswordProtected ? "Required to open" : "None" }
}
