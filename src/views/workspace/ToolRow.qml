import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit

// The tools beside the document, and what is done most often with it.
Surface {
    id: tools

    required property WorkspaceViewModel viewModel
    readonly property DocVM document: viewModel.documentVM

    width: row.width + 2 * Theme.tight
    height: Theme.control + 2 * Theme.hair

    // The keys keep turning the pages after a click.
    component Action: IconButton {
        width: 48
        focusPolicy: Qt.TabFocus
    }
    // qmllint disable unqualified
    component ToolButton: Action {
        required property int type
        checked: tools.document?.tool.type === type
        command: tools.viewModel.commandSelectTool
        commandParameter: type
        onClicked: toolSheet.close()
    }
    component LayoutButton: Action {
        required property int mode
        checked: tools.document?.docLayoutMode === mode
        onClicked: tools.document.docLayoutMode = mode
    }
    component FitButton: Action {
        required property int mode
        checked: tools.document?.pageFitMode === mode
        onClicked: tools.document.pageFitMode = mode
    }
    // qmllint enable unqualified
    component Group: Label {
        muted: true
        font { pixelSize: Theme.caption; weight: Font.DemiBold }
    }

    Row {
        id: row
        x: Theme.tight
        y: Theme.hair

        Action { icon.name: "Undo"; text: qsTr("Undo"); command: tools.viewModel.commandUndo }
        Action { icon.name: "Redo"; text: qsTr("Redo"); command: tools.viewModel.commandRedo }
        Action {
            icon.name: "ViewAndLayout"
            text: qsTr("Layout and fit")
            checked: layoutSheet.visible
            onClicked: layoutSheet.visible ? layoutSheet.close() : layoutSheet.open()

            Flyout {
                id: layoutSheet
                y: parent.height + Theme.inset
                padding: Theme.inset

                contentItem: Column {
                    spacing: Theme.gap

                    Group { text: qsTr("Layout") }
                    Row {
                        LayoutButton { mode: DocLayoutMode.Single; icon.name: "LayoutSingle"; text: qsTr("Single page") }
                        LayoutButton { mode: DocLayoutMode.SingleContinuous; icon.name: "LayoutSingleContinuous"; text: qsTr("Continuous") }
                        LayoutButton { mode: DocLayoutMode.Double; icon.name: "LayoutDouble"; text: qsTr("Double page") }
                        LayoutButton { mode: DocLayoutMode.DoubleContinuous; icon.name: "LayoutDoubleContinuous"; text: qsTr("Double continuous") }
                        LayoutButton { mode: DocLayoutMode.Cover; icon.name: "LayoutCover"; text: qsTr("Cover page") }
                        LayoutButton { mode: DocLayoutMode.CoverContinuous; icon.name: "LayoutCoverContinuous"; text: qsTr("Cover continuous") }
                    }
                    Group { text: qsTr("Fit") }
                    Row {
                        FitButton { mode: PageFitMode.FitPage; icon.name: "FitPage"; text: qsTr("Fit page") }
                        FitButton { mode: PageFitMode.FitWidth; icon.name: "FitWidth"; text: qsTr("Fit width") }
                        FitButton { mode: PageFitMode.FitHeight; icon.name: "FitHeight"; text: qsTr("Fit height") }
                        FitButton { mode: PageFitMode.FitAll; icon.name: "FitAll"; text: qsTr("Fit all") }
                        FitButton { mode: PageFitMode.Zoom; icon.name: "KeepZoom"; text: qsTr("Keep zoom") }
                    }
                }
            }
        }
        Item { width: 17; height: Theme.control; Separator { standing: true; x: 8; y: 10; height: 24 } }
        ToolButton { type: ToolType.Pan; icon.name: "ToolPan"; text: qsTr("Pan") }
        ToolButton { type: ToolType.Pen1; icon.name: "ToolPen"; text: qsTr("Pen") }
        ToolButton { type: ToolType.Pen2; icon.name: "ToolTextHighlight"; text: qsTr("Pen 2") }
        ToolButton { type: ToolType.Eraser; icon.name: "ToolEraser"; text: qsTr("Eraser") }
        Action {
            icon.name: "More"
            text: qsTr("More tools")
            checked: toolSheet.visible
            onClicked: toolSheet.visible ? toolSheet.close() : toolSheet.open()

            Flyout {
                id: toolSheet
                y: parent.height + Theme.inset
                padding: Theme.inset

                contentItem: Column {
                    spacing: Theme.gap

                    Group { text: qsTr("Mark text") }
                    Row {
                        ToolButton { type: ToolType.TextHighlight; icon.name: "ToolTextHighlight"; text: qsTr("Highlight") }
                        ToolButton { type: ToolType.TextUnderline; icon.name: "ToolTextUnderline"; text: qsTr("Underline") }
                        ToolButton { type: ToolType.TextStrikeout; icon.name: "ToolTextStrikeout"; text: qsTr("Strike out") }
                        ToolButton { type: ToolType.TextSquiggly; icon.name: "ToolTextSquiggly"; text: qsTr("Squiggly line") }
                        ToolButton { type: ToolType.TextReviewEraser; icon.name: "ToolTextReviewRemove"; text: qsTr("Remove marks") }
                    }
                    Group { text: qsTr("Draw") }
                    Row {
                        ToolButton { type: ToolType.ShapeLine; icon.name: "ToolLine"; text: qsTr("Line") }
                        ToolButton { type: ToolType.ShapeArrow; icon.name: "ToolArrow"; text: qsTr("Arrow") }
                        ToolButton { type: ToolType.ShapeRectangle; icon.name: "ToolRectangle"; text: qsTr("Rectangle") }
                        ToolButton { type: ToolType.ShapeEllipse; icon.name: "ToolEllipse"; text: qsTr("Ellipse") }
                        ToolButton { type: ToolType.ShapePolygon; icon.name: "ToolPolygon"; text: qsTr("Polygon") }
                        ToolButton { type: ToolType.ShapeRectangleCloud; icon.name: "ToolRectangleCloud"; text: qsTr("Cloud") }
                    }
                    Group { text: qsTr("Write and point") }
                    Row {
                        ToolButton { type: ToolType.TextInsert; icon.name: "ToolTextInsert"; text: qsTr("Text") }
                        ToolButton { type: ToolType.NoteInsert; icon.name: "ToolNote"; text: qsTr("Note") }
                        ToolButton { type: ToolType.Bookmark; icon.name: "Bookmark"; text: qsTr("Bookmark") }
                        ToolButton { type: ToolType.LaserPen; icon.name: "ToolLaserPen"; text: qsTr("Laser pointer") }
                    }
                    Group { text: qsTr("Measure") }
                    Row {
                        ToolButton { type: ToolType.MeasureLinear; icon.name: "ToolDistance"; text: qsTr("Distance") }
                        ToolButton { type: ToolType.MeasureAreaRectangle; icon.name: "ToolAreaRectangle"; text: qsTr("Rectangular area") }
                        ToolButton { type: ToolType.MeasureAreaPolygon; icon.name: "ToolAreaPolygon"; text: qsTr("Area") }
                        ToolButton { type: ToolType.MeasureCalibration; icon.name: "ToolCalibrate"; text: qsTr("Set the scale") }
                    }
                    Group { text: qsTr("Select") }
                    Row {
                        ToolButton { type: ToolType.GroupSelect; icon.name: "ToolArrowSelect"; text: qsTr("By a rectangle") }
                        ToolButton { type: ToolType.LineSelect; icon.name: "ToolLineSelect"; text: qsTr("By a line") }
                        ToolButton { type: ToolType.TextSelect; icon.name: "ToolTextSelect"; text: qsTr("Text") }
                    }
                }
            }
        }
    }
}
