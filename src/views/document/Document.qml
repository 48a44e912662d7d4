import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Viewer
import Quillmark.Views

// One open document: its pages, or what keeps them from being shown.
FocusScope {
    id: view

    required property DocVM viewModel
    readonly property alias viewer: pages
    readonly property alias room: uncovered
    readonly property bool hasSign: hidden.visible || saving.visible // at its upper edge
    property rect covered // by what floats over the pages, and over the menu of their selection

    focus: true
    Keys.onPressed: event => event.accepted = code.pressKey(event.key, event.modifiers)

    DocumentCode { id: code; viewer: pages; viewModel: view.viewModel }

    DocumentViewer {
        id: pages
        objectName: "viewer"
        readonly property bool autoRepeat: true // a space bar that is held turns page after page
        anchors { fill: parent; leftMargin: -pages.margin } // reaches below what lies beside this view
        focus: true
        enabled: !locked.active
        highlightForms: view.viewModel.highlightForms.value
        useTouchToAnnotate: view.viewModel.useTouchToAnnotate.value
        animatePageTransitions: view.viewModel.animatePageTransitions.value
        doubleTapAction: view.viewModel.doubleTapAction.value
        Accessible.role: Accessible.Document
        Accessible.focusable: true
        Accessible.name: "%3, page %1 of %2".arg(view.viewModel.currentPage).arg(view.viewModel.pageCount).arg(view.viewModel.name)
    }
    ReadOut {
        active: pages.activeFocus && !isNameHeard
        interval: 300 // for who scrolls
        cause: view.viewModel.name + view.viewModel.currentPage // not the count, which comes late
        text: "Page %1 of %2, %3".arg(view.viewModel.currentPage).arg(view.viewModel.pageCount).arg(view.viewModel.name)
    }

    Item { id: uncovered; anchors { fill: parent; leftMargin: pages.coveredWidth - pages.margin } } // by an open panel

    SelectionMenu {
        readonly property rect area: pages.selectionArea
        anchors.fill: parent
        viewModel: view.viewModel.selectionMenuVM
        selection: Qt.rect(area.x - pages.margin, area.y, area.width, area.height)
        covered: view.covered
    }

    // qmllint disable unqualified
    Loader {
        objectName: "corrupt"
        anchors.centerIn: parent
        active: view.viewModel.loadingState === DocLoadingState.Corrupt
        sourceComponent: Column {
            spacing: Theme.margin
            IconPresenter { anchors.horizontalCenter: parent.horizontalCenter; name: "Warning"; size: 48; color: Theme.textMuted }
            Label { text: "“%1” is damaged and cannot be shown".arg(view.viewModel.name); font.pixelSize: Theme.title }
        }
    }

    Loader {
        id: locked
        objectName: "locked"
        anchors.centerIn: uncovered
        width: Math.min(implicitWidth, uncovered.width - 2 * Theme.gap)
        active: view.viewModel.loadingState === DocLoadingState.PasswordRequired
        focus: active
        onActiveChanged: if (!active) pages.focus = true
        onLoaded: if (view.enabled) Qt.callLater((item as PasswordForm).forceActiveFocus) // also from a panel that comes with it
        sourceComponent: PasswordForm { focus: true; viewModel: view.viewModel }
    }
    // qmllint enable unqualified

    Surface {
        id: hidden
        objectName: "hidden"
        anchors { top: parent.top; horizontalCenter: uncovered.horizontalCenter; margins: Theme.gap }
        visible: !view.viewModel.includeAnnotations
        width: 240
        height: Theme.control

        Toggle {
            objectName: "includeAnnotations"
            anchors.fill: parent
            text: "Show annotations"
            checked: view.viewModel.includeAnnotations
            onEdited: value => view.viewModel.includeAnnotations = value
        }
    }

    ReadOut { id: saved }
    Connections { // what becomes of this document, not what became of another one before it was shown
        target: view.viewModel
        function onSavingStateChanged() { saved.text = view.viewModel.savingState === LoadingState.LoadSuccessful ? "Saved" : "" }
    }
    SavingSign {
        id: saving
        anchors { top: parent.top; horizontalCenter: uncovered.horizontalCenter; margins: Theme.gap }
        savingState: view.viewModel.savingState
    }
}
