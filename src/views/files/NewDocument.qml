import QtQuick
import QtQuick.Templates as T
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// The form for a new document of blank pages.
Flickable {
    id: panel

    required property NewDocumentViewModel viewModel

    implicitWidth: 440
    implicitHeight: form.implicitHeight + 2 * Theme.wide
    contentHeight: implicitHeight
    clip: true
    T.ScrollBar.vertical: ScrollBar { }

    component HalfTab: Tab { width: form.width / 2 } // qmllint disable unqualified

    Column {
        id: form
        x: Theme.wide
        y: Theme.wide
        width: Math.min(panel.width, 440) - 2 * x
        spacing: Theme.margin

        Form { }
        Label { text: panel.viewModel.name; font { pixelSize: Theme.headline; weight: Font.DemiBold } }
        Field {
            width: parent.width
            label: "Title"
            TextBox {
                objectName: "title"
                width: parent.width
                focus: true
                text: panel.viewModel.title
                onTextEdited: panel.viewModel.title = text
                ViewTag { tag: "newTitle" }
            }
        }
        Row {
            width: parent.width
            spacing: Theme.inset

            Field {
                width: parent.width - pages.width - parent.spacing
                label: "Size"
                SelectionChoice { objectName: "size"; width: parent.width; selection: panel.viewModel.selectedPageSize }
            }
            Field {
                id: pages
                width: 140
                label: "Pages"
                NumericTextBox {
                    objectName: "count"
                    width: parent.width
                    from: 1
                    to: panel.viewModel.maxPageCount
                    value: panel.viewModel.pageCount
                    onValueModified: value => panel.viewModel.pageCount = value
                }
            }
        }
        Row {
            width: parent.width
            HalfTab {
                objectName: "portrait"
                text: "Portrait"
                checked: !panel.viewModel.isLandscape
                onClicked: panel.viewModel.isLandscape = false
            }
            HalfTab {
                objectName: "landscape"
                text: "Landscape"
                checked: panel.viewModel.isLandscape
                onClicked: panel.viewModel.isLandscape = true
            }
        }
        PaperFields { width: parent.width; form: panel.viewModel }
        Row {
            anchors.right: parent.right
            spacing: Theme.gap
            PushButton { objectName: "saveDefaults"; text: "Set as default"; command: panel.viewModel.commandSaveDefaults }
            PushButton { objectName: "create"; text: "Create"; primary: true; command: panel.viewModel.commandCreate; FormSubmit { } }
        }
    }
}
