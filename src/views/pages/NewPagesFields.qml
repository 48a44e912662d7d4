import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// What new pages are made of: the same in every form that inserts some.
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
