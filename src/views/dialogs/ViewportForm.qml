import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

DialogFrame {
    id: dialog

    required property ViewportFormViewModel viewModel

    // Field for a length with its unit.
    component Measure: Field {
        id: measure

        property alias value: box.value
        property alias units: unit.model
        property alias chosen: unit.currentIndex

        signal valueEdited(real value)
        signal unitEdited(int index)

        Row {
            width: parent.width
            spacing: Theme.gap
            SimpleNumericTextBox {
                id: box
                width: parent.width - unit.width - parent.spacing
                from: 0
                Accessible.name: measure.label
                onValueModified: value => measure.valueEdited(value)
            }
            Choice { id: unit; width: 88; Accessible.name: "Unit"; onActivated: index => measure.unitEdited(index) }
        }
    }

    title: viewModel.title
    message: "Enter a length on the page and its actual length."
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton { objectName: "submit"; text: "Set scale"; primary: true; command: dialog.viewModel.commandSubmit; FormSubmit { } }
    ]

    Column {
        x: Theme.inset
        width: parent.width - 2 * x
        spacing: Theme.margin

        Field {
            width: parent.width
            label: "Name"
            TextBox {
                objectName: "name"
                width: parent.width
                focus: true
                value: dialog.viewModel.viewportName
                onEdited: text => dialog.viewModel.viewportName = text
            }
        }
        Row {
            width: parent.width
            spacing: Theme.inset

            Measure {
                objectName: "from"
                width: (parent.width - parent.spacing) / 2
                label: "Length on page"
                value: dialog.viewModel.fromValue
                units: dialog.viewModel.fromUnits
                chosen: dialog.viewModel.selectedFromUnit
                onValueEdited: value => dialog.viewModel.fromValue = value
                onUnitEdited: index => dialog.viewModel.selectedFromUnit = index
            }
            Measure {
                objectName: "to"
                width: (parent.width - parent.spacing) / 2
                label: "Actual length"
                value: dialog.viewModel.toValue
                units: dialog.viewModel.toUnits
                chosen: dialog.viewModel.selectedToUnit
                onValueEdited: value => dialog.viewModel.toValue = value
                onUnitEdited: index => dialog.viewModel.selectedToUnit = index
            }
        }
        Field {
            width: parent.width
            label: "Round to"
            Choice {
                objectName: "precision"
                width: parent.width
                model: dialog.viewModel.precisionNames
                currentIndex: dialog.viewModel.selectedPrecision
                onActivated: index => dialog.viewModel.selectedPrecision = index
            }
        }
    }
    Toggle {
        objectName: "applyToDocument"
        width: parent.width
        text: "Apply to all pages"
        checked: dialog.viewModel.applyToDocument
        onEdited: value => dialog.viewModel.applyToDocument = value
    }
}
