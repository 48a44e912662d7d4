import QtQuick
import QtQuick.Templates as T
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Menu panel with commands for the current document as a whole, and information about it.
Item {
    id: panel

    required property DocumentOptionsViewModel viewModel
    readonly property DocVM document: viewModel.selectedDocument

    implicitWidth: Theme.sidePanel

    // qmllint disable unqualified
    component Action: ListItem { width: rows.width - 2 * Theme.gap; x: Theme.gap }
    component DocumentAction: Action { enabled: panel.document !== null }
    component Line: Item { width: rows.width; height: Theme.margin; Separator { y: Theme.gap } }
    // qmllint enable unqualified

    PanelHeader { id: header; width: parent.width - Theme.control; title: "Document" } // leaves room for the pin button
    Flickable {
        anchors { fill: parent; topMargin: header.height }
        contentHeight: rows.height + Theme.margin
        clip: true
        T.ScrollBar.vertical: ScrollBar { }

        Column {
            id: rows
            width: panel.width

            DocumentAction {
                objectName: "saveAndClose"
                icon.name: "Save"
                text: panel.viewModel.saveLabel
                command: panel.document?.commandSaveAndClose ?? null
            }
            DocumentAction { objectName: "saveAs"; icon.name: "SaveAs"; text: "Save as…"; command: panel.document?.commandSaveAs ?? null }
            DocumentAction {
                objectName: "saveAdvanced"
                icon.name: "EditProperties"
                text: "Save with options…"
                command: panel.viewModel.commandShowSaveAdvanced
            }
            DocumentAction { objectName: "print"; icon.name: "Print"; text: "Print…"; command: panel.document?.commandPrint ?? null }
            DocumentAction { objectName: "share"; icon.name: "Share"; text: "Share…"; command: panel.document?.commandShare ?? null }

            Loader {
                id: details
                active: panel.document?.hasOptions ?? false
                width: parent.width

                // qmllint disable unqualified
                sourceComponent: Column {
                    width: details.width
                    Line { }
                    PageNavigationMenu {
                        objectName: "more"
                        width: parent.width

                        PageNavigationMenuItem {
                            icon: "Annotation"
                            title: "Annotations"
                            Annotations { viewModel: panel.document; onPasted: panel.viewModel.pasted() }
                        }
                        PageNavigationMenuItem {
                            icon: "Pages"
                            title: "Insert, rotate and delete pages"
                            PageManipulation { viewModel: panel.document }
                        }
                        PageNavigationMenuItem { icon: "Info"; title: "Properties"; DocumentInfo { viewModel: panel.document } }
                    }
                }
                // qmllint enable unqualified
            }
        }
    }
}
