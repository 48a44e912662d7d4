import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Preview of the printed pages, one at a time. Swipes, the mouse wheel and the buttons change the page.
Item {
    id: view

    required property PrintViewModel viewModel
    readonly property int pageNumber: viewModel.firstPage + pages.currentIndex

    function go(step: int) { viewModel.previewIndex.value = Math.max(0, Math.min(pages.currentIndex + step, pages.count - 1)) }
    // Changes only one page at a time, because a swipe on a touchpad sends many wheel steps.
    function changePage(wheel: WheelHandler) {
        if (Math.abs(wheel.rotation) < 15)
            return
        if (!pageChangePause.running)
            go(wheel.rotation < 0 ? 1 : -1)
        pageChangePause.start()
        wheel.rotation = 0
    }

    ReadOut { text: "%1 of %2".arg(view.pageNumber).arg(view.viewModel.pageCount) }
    Timer { id: pageChangePause; interval: Theme.slow }
    WheelHandler {
        acceptedDevices: PointerDevice.Mouse | PointerDevice.TouchPad
        onActiveChanged: if (!active) rotation = 0 // the rest of a swipe must not count for the next one
        onRotationChanged: view.changePage(this)
    }
    Rectangle { id: ground; anchors { fill: parent; margins: Theme.gap } radius: Theme.radius; color: Theme.sunken }
    FixedFlipView {
        id: pages
        objectName: "pages"
        anchors { fill: ground; bottomMargin: pager.height }
        activeFocusOnTab: false // not needed, because the arrow keys change the page from anywhere in the dialog
        model: view.viewModel.printedCount
        currentIndex: view.viewModel.previewIndex.value
        onCurrentIndexChanged: view.viewModel.previewIndex.value = currentIndex

        // qmllint disable unqualified
        delegate: Item {
            id: sheet
            required property int index
            // The width of the list is 0 at first. If the pages had that width, all of them would fit into the list,
            // and it would create all of them at once.
            width: ListView.view.width > 0 ? ListView.view.width : 1000
            height: ListView.view.height

            SheetShadow {
                anchors.centerIn: picture
                width: picture.actualPixelWidth / Screen.devicePixelRatio
                height: picture.actualPixelHeight / Screen.devicePixelRatio
                visible: width > 0
                color: Theme.shade
            }
            ImageAsync {
                id: picture
                anchors { fill: parent; margins: Theme.margin; bottomMargin: Theme.gap }
                // `view` is null while the dialog is being destroyed.
                imageHandler: view?.viewModel.preview(view.viewModel.firstPage + sheet.index, view.viewModel.choices)
            }
            EmptyListMessage {
                anchors.fill: picture
                isListEmpty: picture.actualPixelWidth === 0
                loadingState: view?.viewModel.hasPaperSizes ? picture.loadingState : LoadingState.Loading
            }
        }
        // qmllint enable unqualified
    }
    Row {
        id: pager
        anchors { bottom: ground.bottom; horizontalCenter: ground.horizontalCenter }

        IconButton {
            objectName: "previous"
            focusPolicy: Qt.NoFocus
            enabled: pages.currentIndex > 0
            icon.name: "ArrowLeft"
            text: "Previous page"
            onClicked: view.go(-1)
        }
        PageIndicator {
            objectName: "place"
            width: 128
            pageNumber: view.pageNumber
            pageCount: view.viewModel.pageCount
            onPageChanged: page => view.go(page - view.pageNumber)
        }
        IconButton {
            objectName: "next"
            focusPolicy: Qt.NoFocus
            enabled: pages.currentIndex < pages.count - 1
            icon.name: "ArrowRight"
            text: "Next page"
            onClicked: view.go(1)
        }
    }
}
