import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Dialog with a preview of the printed pages, and the print settings next to it.
DialogFrame {
    id: dialog

    required property PrintViewModel viewModel
    readonly property bool showsAllOptions: viewModel.showsAllOptions.value

    function showMore(wanted: bool) {
        viewModel.showsAllOptions.value = wanted
        if (wanted)
            showBeginningOf(rest)
    }

    about: viewModel.documentName
    title: "Print"
    picture: PrintPreview { id: preview; anchors.fill: parent; viewModel: dialog.viewModel }
    asides: PushButton {
        objectName: "more"
        quiet: true
        text: dialog.showsAllOptions ? "Fewer options" : "More options"
        onClicked: dialog.showMore(!dialog.showsAllOptions)
    }
    buttons: [
        PushButton { objectName: "cancel"; text: "Cancel"; command: dialog.viewModel.commandCancel },
        PushButton {
            objectName: "print"
            text: "Print"
            primary: true
            focus: true
            command: dialog.viewModel.commandPrint
            FormSubmit { }
        }
    ]
    Keys.onLeftPressed: preview.go(-1)
    Keys.onRightPressed: preview.go(1)

    Field {
        x: Theme.inset
        width: parent.width - 2 * x
        bottomPadding: Theme.gap
        label: "Printer"
        SelectionChoice { objectName: "printer"; width: parent.width; selection: dialog.viewModel.printer }
    }
    SettingRow {
        width: parent.width
        text: "Copies"
        NumericTextBox {
            objectName: "copies"
            from: 1
            to: 999
            value: dialog.viewModel.copies
            Accessible.name: "Copies"
            onValueModified: value => dialog.viewModel.copies = value
        }
    }
    SettingRow {
        width: parent.width
        text: "Pages"
        Tab {
            objectName: "allPages"
            text: "All"
            checked: dialog.viewModel.hasAllPages
            onClicked: dialog.viewModel.hasAllPages = true
        }
        Tab {
            objectName: "somePages"
            text: "Range"
            checked: !dialog.viewModel.hasAllPages
            onClicked: dialog.viewModel.hasAllPages = false
        }
    }
    PageRangeFields {
        x: Theme.inset
        width: parent.width - 2 * x
        visible: !dialog.viewModel.hasAllPages
        bottomPadding: Theme.gap
        pageCount: dialog.viewModel.pageCount
        from: dialog.viewModel.fromPage
        to: dialog.viewModel.toPage
        onFromEdited: page => dialog.viewModel.fromPage = page
        onToEdited: page => dialog.viewModel.toPage = page
    }
    SettingRow {
        width: parent.width
        text: "Paper"
        SelectionChoice {
            objectName: "paper"
            enabled: dialog.viewModel.hasPaperSizes
            selection: dialog.viewModel.paper
            Accessible.name: "Paper"
        }
    }
    SettingRow {
        width: parent.width
        text: "Orientation"
        Tab {
            objectName: "portrait"
            text: "Portrait"
            checked: !dialog.viewModel.isLandscape
            onClicked: dialog.viewModel.isLandscape = false
        }
        Tab {
            objectName: "landscape"
            text: "Landscape"
            checked: dialog.viewModel.isLandscape
            onClicked: dialog.viewModel.isLandscape = true
        }
    }
    Column {
        id: rest
        width: parent.width
        visible: dialog.showsAllOptions

        Toggle {
            objectName: "annotations"
            width: parent.width
            text: "Annotations"
            checked: dialog.viewModel.hasAnnotations
            onEdited: value => dialog.viewModel.hasAnnotations = value
        }
        Toggle {
            objectName: "rotate"
            width: parent.width
            text: "Rotate pages to fit"
            checked: dialog.viewModel.isAutoRotated
            onEdited: value => dialog.viewModel.isAutoRotated = value
        }
        Toggle {
            objectName: "margins"
            width: parent.width
            text: "Margins"
            checked: dialog.viewModel.hasMargins
            onEdited: value => dialog.viewModel.hasMargins = value
        }
        Toggle {
            objectName: "fit"
            width: parent.width
            text: "Fit to paper"
            checked: dialog.viewModel.isFitted
            onEdited: value => dialog.viewModel.isFitted = value
        }
        SettingRow {
            width: parent.width
            text: "Quality"
            SelectionTabs { objectName: "quality"; width: 210; selection: dialog.viewModel.dotsPerInch }
        }
    }
}
