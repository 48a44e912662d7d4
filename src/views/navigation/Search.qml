import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Text search in the document. Tapping a result shows its page.
FocusScope {
    id: panel

    required property DocumentSearchViewModel viewModel

    focus: true

    Connections {
        target: panel.viewModel
        function onIsCaseSensitiveChanged() { panel.viewModel.commandSearch.execute() }
        function onIsWholeWordChanged() { panel.viewModel.commandSearch.execute() }
    }

    ReadOut { text: panel.viewModel.results.count === 0 || panel.viewModel.loadingState === LoadingState.Loading ? "" : count.text }
    Column {
        id: form
        x: Theme.inset
        width: parent.width - 2 * x
        topPadding: Theme.inset

        TextBox {
            id: query
            objectName: "query"
            width: parent.width
            focus: true
            rightPadding: Theme.control
            placeholderText: "Find in document"
            inputMethodHints: Qt.ImhNoPredictiveText
            text: panel.viewModel.query
            onTextEdited: panel.viewModel.query = text
            onAccepted: panel.viewModel.commandFindNext.execute()
            onActiveFocusChanged: if (!activeFocus) panel.viewModel?.cancelPendingJump()
            Keys.onDownPressed: panel.viewModel.commandFindNext.execute()
            Keys.onUpPressed: panel.viewModel.commandFindPrevious.execute()

            Shortcut {
                sequences: ["Shift+Return", "Shift+Enter"]
                enabled: query.activeFocus
                onActivated: panel.viewModel.commandFindPrevious.execute()
            }

            ViewTag { tag: "search" }
            IconButton {
                objectName: "search"
                anchors.right: parent.right
                icon.name: "Search"
                iconSize: Theme.iconSmall
                text: "Find"
                command: panel.viewModel.commandFindNext
                enabled: panel.viewModel.commandSearch.isEnabled
            }
        }
        Row {
            x: -Theme.inset
            CheckField {
                objectName: "matchCase"
                text: "Match case"
                checked: panel.viewModel.isCaseSensitive
                onEdited: value => panel.viewModel.isCaseSensitive = value
            }
            CheckField {
                objectName: "wholeWords"
                text: "Whole words"
                checked: panel.viewModel.isWholeWord
                onEdited: value => panel.viewModel.isWholeWord = value
            }
        }
        Item {
            width: parent.width
            height: visible ? Theme.control : 0
            visible: list.count > 0

            Label {
                id: count
                objectName: "count"
                x: Theme.tight
                height: parent.height
                text: panel.viewModel.selectedIndex < 0 ? "%L1 found".arg(list.count)
                                                        : "%L1 of %L2".arg(panel.viewModel.selectedIndex + 1).arg(list.count)
                muted: true
                font { pixelSize: Theme.caption; weight: Font.DemiBold }
            }
            Row {
                anchors.right: parent.right
                IconButton {
                    objectName: "previous"
                    icon.name: "ArrowUp"
                    iconSize: Theme.iconSmall
                    text: "Previous"
                    command: panel.viewModel.commandFindPrevious
                    enabled: panel.viewModel.commandPrevious.isEnabled
                }
                IconButton {
                    objectName: "next"
                    icon.name: "ArrowDown"
                    iconSize: Theme.iconSmall
                    text: "Next"
                    command: panel.viewModel.commandFindNext
                    enabled: panel.viewModel.commandNext.isEnabled
                }
            }
        }
    }
    RowList {
        id: list
        objectName: "hits"
        anchors { fill: parent; topMargin: form.height; leftMargin: Theme.gap; rightMargin: Theme.gap }
        spacing: 0
        reuseItems: true
        model: panel.viewModel.results
        selectedIndex: panel.viewModel.selectedIndex
        scrollKey: panel.viewModel
        onPicked: index => panel.viewModel.commandSelectItem.execute(index)

        // qmllint disable unqualified
        delegate: ListItem {
            id: row
            required property int index
            required property DocumentSearchItemViewModel item
            width: ListView.view.width
            height: 56
            text: item?.styledText ?? ""
            styled: true
            Accessible.name: item?.text ?? ""
            checked: index === list.selectedIndex
            onClicked: panel.viewModel.commandSelectItem.execute(index)

            Label { text: row.item?.pageNumber ?? ""; muted: true; font.pixelSize: Theme.caption; Accessible.name: "page " + text }
            Item { width: Theme.gap; height: 1 }
        }
        // qmllint enable unqualified
    }
    EmptyListMessage {
        anchors.fill: list
        loadingState: panel.viewModel.loadingState
        isListEmpty: list.count === 0 && panel.viewModel.results.count === 0
        emptyText: "No results found. Annotations, form fields and pictures are not searched."
    }
}
