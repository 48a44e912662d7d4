import QtQuick
import QtQuick.Templates as T
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Grid of the recently opened files, shown as sheets of paper.
GridView {
    id: grid

    required property SingleSelect files
    readonly property int columns: Math.max(1, Math.round(width / 184))

    // `pressed` is emitted for a click on a file, `chosen` for a double click or Enter.
    signal pressed(FileViewModel file)
    signal chosen(FileViewModel file)

    model: files.items
    cellWidth: Math.floor(width / columns)
    cellHeight: Math.floor(cellWidth * 1.41) + 51
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    activeFocusOnTab: count > 0
    T.ScrollBar.vertical: ScrollBar { }
    Keys.onReturnPressed: grid.currentItem && grid.chosen((grid.currentItem as ImageListItem).subject as FileViewModel)
    Keys.onEnterPressed: event => Keys.returnPressed(event)

    // qmllint disable
    delegate: ImageListItem {
        id: sheet
        required property FileViewModel item
        width: grid.cellWidth
        height: grid.cellHeight
        padding: Theme.inset
        title: name.elidedText
        Accessible.name: name.text
        // Shows the folder of the file if another file has the same name. The expression uses `count`, so that QML
        // evaluates it again when a file is added.
        description: grid.count > 0 ? item?.distinguishingFolder() ?? "" : ""
        subject: item
        isFramedByPicture: true
        imageHandler: item?.createThumbnailHandler
        isSelected: item?.isSelected ?? false
        onClicked: grid.pressed(item)
        onDoubleClicked: grid.chosen(item)

        FileName { id: name; text: sheet.item?.name ?? ""; lineWidth: sheet.availableWidth }
        ButtonToolTip { parent: sheet; text: sheet.title === name.text ? "" : name.text }
        IconButton {
            objectName: "remove"
            focusPolicy: sheet.checked ? Qt.StrongFocus : Qt.NoFocus
            Keys.onBacktabPressed: sheet.forceActiveFocus(Qt.BacktabFocusReason)
            icon.name: "Close"
            iconSize: Theme.iconSmall
            text: "Remove from list"
            command: sheet.item?.commandRemove ?? null
        }
    }
    // qmllint enable
}
