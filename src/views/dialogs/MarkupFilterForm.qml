import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Dialog to filter the list of annotations. Changes apply immediately to the list, which stays visible behind the
// dialog.
DialogFrame {
    id: dialog

    required property MarkupFilterFormViewModel viewModel

    title: viewModel.title
    buttons: PushButton {
        objectName: "submit"
        text: dialog.viewModel.submitLabel
        primary: true
        focus: true
        command: dialog.viewModel.commandFilterClosed
        FormSubmit { }
    }

    Column {
        x: Theme.inset
        width: parent.width - 2 * x
        spacing: Theme.margin

        Field {
            width: parent.width
            label: "Author"
            Choice {
                objectName: "author"
                width: parent.width
                model: dialog.viewModel.authors
                value: dialog.viewModel.selectedAuthorFilter
                onEdited: value => dialog.viewModel.selectedAuthorFilter = value
            }
        }
        Field {
            width: parent.width
            label: "Pages"
            TextBox {
                objectName: "pages"
                width: parent.width
                placeholderText: "All, or for example 1-3, 7"
                text: dialog.viewModel.selectedPagesFilter
                onTextEdited: dialog.viewModel.selectedPagesFilter = text
            }
        }
    }
    Toggle {
        objectName: "dates"
        width: parent.width
        text: "Filter by date"
        checked: dialog.viewModel.isDateFilterEnabled
        onEdited: value => dialog.viewModel.isDateFilterEnabled = value
    }
    Row {
        x: Theme.inset
        width: parent.width - 2 * x
        visible: dialog.viewModel.isDateFilterEnabled
        spacing: Theme.inset

        Field {
            width: (parent.width - parent.spacing) / 2
            label: "From"
            DateBox {
                objectName: "from"
                width: parent.width
                earliest: dialog.viewModel.minDate
                value: dialog.viewModel.selectedStartDateFilter
                onEdited: date => dialog.viewModel.selectedStartDateFilter = date
            }
        }
        Field {
            width: (parent.width - parent.spacing) / 2
            label: "To"
            DateBox {
                objectName: "to"
                width: parent.width
                earliest: dialog.viewModel.minDate
                value: dialog.viewModel.selectedEndDateFilter
                onEdited: date => dialog.viewModel.selectedEndDateFilter = date
            }
        }
    }
}
