import QtQuick
import Quillmark.Toolkit

// Fields for the first and the last page of a range.
Row {
    id: range

    required property int pageCount
    property alias from: first.value
    property alias to: last.value

    signal fromEdited(int page)
    signal toEdited(int page)

    spacing: Theme.inset

    Field {
        width: (parent.width - parent.spacing) / 2
        label: "From page"
        NumericTextBox {
            id: first
            objectName: "from"
            width: parent.width
            from: 1
            to: range.pageCount
            onValueModified: page => range.fromEdited(page)
        }
    }
    Field {
        width: (parent.width - parent.spacing) / 2
        label: "To page"
        NumericTextBox {
            id: last
            objectName: "to"
            width: parent.width
            from: 1
            to: range.pageCount
            onValueModified: page => range.toEdited(page)
        }
    }
}
