import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// View settings of the document, which can also become the default.
Column {
    id: panel

    required property DocVM viewModel

    component Heading: Label { height: 32; muted: true; font { pixelSize: Theme.caption; weight: Font.DemiBold } }
    // qmllint disable unqualified
    component Layout: IconButton {
        required property int mode
        width: 46
        focusPolicy: Qt.TabFocus // a click leaves the keyboard focus on the page
        text: Translation.layout(mode)
        checked: panel.viewModel.docLayoutMode === mode
        onClicked: panel.viewModel.docLayoutMode = mode
    }
    // qmllint enable unqualified
    component Fit: IconButton { width: 46; focusPolicy: Qt.TabFocus }

    Heading { text: "Layout" }
    Row {
        x: -Theme.gap
        Layout { objectName: "single"; mode: DocLayoutMode.Single; icon.name: "LayoutSingle" }
        Layout { objectName: "singleContinuous"; mode: DocLayoutMode.SingleContinuous; icon.name: "LayoutSingleContinuous" }
        Layout { objectName: "double"; mode: DocLayoutMode.Double; icon.name: "LayoutDouble" }
        Layout { objectName: "doubleContinuous"; mode: DocLayoutMode.DoubleContinuous; icon.name: "LayoutDoubleContinuous" }
        Layout { objectName: "cover"; mode: DocLayoutMode.Cover; icon.name: "LayoutCover" }
        Layout { objectName: "coverContinuous"; mode: DocLayoutMode.CoverContinuous; icon.name: "LayoutCoverContinuous" }
    }
    Heading { text: "Fit" }
    Row {
        x: -Theme.gap
        Fit {
            objectName: "fitPage"
            icon.name: "FitPage"
            text: Translation.fit(PageFitMode.FitPage)
            checked: panel.viewModel.isFitToPage
            onClicked: panel.viewModel.isFitToPage = true
        }
        Fit {
            objectName: "fitWidth"
            icon.name: "FitWidth"
            text: Translation.fit(PageFitMode.FitWidth)
            checked: panel.viewModel.isFitToWidth
            onClicked: panel.viewModel.isFitToWidth = true
        }
        Fit {
            objectName: "fitHeight"
            icon.name: "FitHeight"
            text: Translation.fit(PageFitMode.FitHeight)
            checked: panel.viewModel.isFitToHeight
            onClicked: panel.viewModel.isFitToHeight = true
        }
    }
    Heading { text: "Grid overlay" }
    SelectionChoice {
        objectName: "overlay"
        width: parent.width
        selection: panel.viewModel.overlayModes
        Accessible.name: "Grid overlay"
    }
    Toggle {
        objectName: "night"
        focusPolicy: Qt.TabFocus
        x: -Theme.inset
        width: parent.width + 2 * Theme.inset
        text: "Night mode"
        checked: panel.viewModel.isNightMode
        onEdited: value => panel.viewModel.isNightMode = value
    }
    Heading { text: "Default view" }
    Label {
        objectName: "defaultView"
        width: parent.width
        text: panel.viewModel.defaultView
        wrapMode: Text.Wrap
        bottomPadding: Theme.gap
    }
    Row {
        id: halves
        spacing: Theme.gap + panel.width % 2 // so that both buttons start on whole pixels

        // qmllint disable unqualified
        component Half: PushButton {
            width: (panel.width - halves.spacing) / 2
            leftPadding: Theme.gap
            rightPadding: Theme.gap
            focusPolicy: Qt.TabFocus
        }
        // qmllint enable unqualified
        Half { objectName: "save"; text: "Set as default"; command: panel.viewModel.commandSaveViewAndLayout }
        Half { objectName: "reset"; text: "Use default"; command: panel.viewModel.commandResetViewAndLayout }
    }
}
