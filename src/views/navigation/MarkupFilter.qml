import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Controls to sort and filter the list of annotations.
Column {
    id: filter

    required property MarkupHistoryViewModel viewModel

    spacing: Theme.tight

    Row {
        width: parent.width
        spacing: Theme.tight

        SelectionChoice {
            objectName: "order"
            width: parent.width - open.width - parent.spacing
            selection: filter.viewModel.sortOptions
            Accessible.name: "Sort by"
        }
        IconButton {
            id: open
            objectName: "filter"
            icon.name: "Filter"
            text: "Filter annotations"
            checked: filter.viewModel.isFiltered
            command: filter.viewModel.commandFilterOpen
        }
    }
    Label {
        objectName: "summary"
        x: Theme.tight // aligned with the list below
        width: parent.width - 2 * x
        topPadding: Theme.tight
        visible: filter.viewModel.isFiltered
        text: filter.viewModel.pageFilterLabel + " · " + filter.viewModel.dateFilterLabel + " · " + filter.viewModel.authorFilterLabel
        muted: true
        font { pixelSize: Theme.caption; weight: Font.DemiBold }
        wrapMode: Text.Wrap
    }
}
