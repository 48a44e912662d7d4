import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Fields for the properties of new pages. Used by all forms that insert pages into a document.
Column {
    id: fields

    required property NewPagesForm form

    spacing: Theme.inset

    Field {
        width: parent.width
        label: "Size"
        SelectionChoice { objectName: "size"; width: parent.width; selection: fields.form.selectedPageSize }
    }
    SelectionTabs { objectName: "orientation"; width: parent.width; selection: fields.form.selectedOrientation }
    PaperFields { width: parent.width; form: fields.form }
}
