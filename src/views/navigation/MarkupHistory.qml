import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// List of the pages with annotations, each with its latest annotation. Tapping one shows the page.
FocusScope {
    id: panel

    required property MarkupHistoryViewModel viewModel

    focus: true

    Binding { target: panel.viewModel; property: "isHidden"; value: !panel.visible }
    MarkupFilter {
        id: filter
        objectName: "markupFilter"
        x: Theme.inset
        y: Theme.inset
        width: parent.width - 2 * x
        viewModel: panel.viewModel
    }
    RowList {
        id: list
        objectName: "markup"
        anchors { fill: parent; topMargin: filter.y + filter.height + Theme.gap; leftMargin: Theme.gap; rightMargin: Theme.gap }
        focus: true
        model: panel.viewModel.results
        selectedIndex: panel.viewModel.results.indexOf(panel.viewModel.selectedItem)
        scrollKey: panel.viewModel
        isWaiting: panel.viewModel.loadingState !== LoadingState.LoadSuccessful
        onPicked: index => panel.viewModel.commandSelectItem.execute(panel.viewModel.results.at(index))

        ViewTag { tag: "annotations" }

        // qmllint disable unqualified
        delegate: ListItem {
            id: row
            required property MarkupHistoryItemViewModel item // null for a moment when the rows are replaced
            width: ListView.view.width
            text: "Page %1".arg(item?.pageNumber)
            detail: item?.author + ", " + item?.dateLabel
            checked: item === panel.viewModel.selectedItem
            picture: Component {
                ToolBadge {
                    icon: row.item?.icon ?? ""
                    value: row.item?.color ?? "transparent"
                    Accessible.role: Accessible.StaticText
                    Accessible.name: row.item ? Translation.tool(row.item.type) : ""
                }
            }
            onClicked: panel.viewModel.commandSelectItem.execute(item)

            Label {
                text: row.item?.markupCount ?? ""
                muted: true
                font.pixelSize: Theme.caption
                Accessible.name: text === "1" ? "1 annotation" : text + " annotations"
            }
            Item { // invisible, so that only screen readers read the note, after everything else
                width: Theme.gap
                height: 1
                Accessible.role: Accessible.StaticText
                Accessible.name: row.item?.note ?? ""
            }
        }
        // qmllint enable unqualified
    }
    EmptyListMessage {
        anchors.fill: list
        loadingState: panel.viewModel.loadingState
        isListEmpty: list.count === 0 && panel.viewModel.results.count === 0
        emptyText: panel.viewModel.isFiltered ? "No annotations match the filter." : "This document has no annotations yet."
    }
}
