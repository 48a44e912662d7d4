import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Menu for one page, next to its thumbnail.
Column {
    id: options

    required property IThumbVM page
    required property ThumbViewCode code
    property Command commandClearAnnotations: null
    property Command commandFlattenAnnotations: null
    property Command commandInsertPages: null
    property InsertPageOptionsViewModel insertOptions: null
    property bool isInserting: false // the form for new pages replaces the menu

    signal chosen() // emitted when the user has chosen an option, so that the menu can be closed

    onPageChanged: isInserting = false

    // qmllint disable unqualified
    component Entry: ListItem { width: options.width; visible: !options.isInserting; onClicked: options.chosen() }
    // qmllint enable unqualified

    Entry { objectName: "turnLeft"; icon.name: "RotateLeft"; text: "Rotate left"; onClicked: options.code.rotate(false, options.page) }
    Entry { objectName: "turnRight"; icon.name: "RotateRight"; text: "Rotate right"; onClicked: options.code.rotate(true, options.page) }
    ListItem {
        objectName: "insertPages"
        width: options.width
        visible: options.commandInsertPages !== null && !options.isInserting
        icon.name: "PageInsert"
        text: "Insert pages"
        command: options.commandInsertPages
        commandParameter: options.page
        onClicked: options.isInserting = true
    }
    Row {
        visible: options.isInserting
        IconButton {
            objectName: "back"
            anchors.verticalCenter: parent.verticalCenter
            icon.name: "Back"
            text: "Back"
            onClicked: options.isInserting = false
        }
        PanelHeader { width: options.width - Theme.control; title: "Page %1".arg(options.page?.pageNumber ?? "") }
    }
    Item {
        width: options.width
        height: form.height + 2 * form.y
        visible: options.isInserting

        Loader {
            id: form
            x: Theme.inset
            y: Theme.inset
            width: parent.width - 2 * x
            active: options.isInserting
            sourceComponent: InsertPageOptions { viewModel: options.insertOptions } // qmllint disable unqualified
        }
    }
    Connections {
        target: options.isInserting ? options.insertOptions.commandInsert : null
        function onCanExecuteChanged() { if (options.insertOptions.commandInsert.isEnabled) options.chosen() }
    }
    Entry {
        objectName: "flatten"
        visible: options.commandFlattenAnnotations !== null && !options.isInserting
        icon.name: "Flatten"
        text: "Flatten annotations"
        command: options.commandFlattenAnnotations
        commandParameter: [options.page]
    }
    Entry {
        objectName: "clear"
        visible: options.commandClearAnnotations !== null && !options.isInserting
        icon.name: "ToolEraser"
        text: "Clear annotations"
        command: options.commandClearAnnotations
        commandParameter: [options.page]
    }
    Item {
        width: options.width
        height: 9
        visible: !options.isInserting
        Separator { x: Theme.inset; y: 4; width: parent.width - 2 * Theme.inset }
    }
    Entry {
        objectName: "deletePage"
        icon.name: "PageDelete"
        text: "Delete page"
        ink: Theme.danger
        command: options.code.commandDeletePages
        commandParameter: [options.page]
    }
}
