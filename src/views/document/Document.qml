import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Viewer
import Quillmark.Views

// Shows an open document: its pages, the password form, or a message that the file is damaged.
FocusScope {
    id: view

    required property DocVM viewModel
    readonly property alias viewer: pages
    readonly property alias room: uncovered
    // Whether a message at the upper edge covers the page.
    readonly property bool hasNotice: hidden.visible || saving.visible
    // Area that is covered by floating controls. The menu of the selection avoids it.
    property rect covered

    focus: true
    Keys.onPressed: event => event.accepted = code.pressKey(event.key, event.modifiers)

    DocumentCode { id: code; viewer: pages; viewModel: view.viewModel }

    DocumentViewer {
        id: pages
        objectName: "viewer"
        readonly property bool autoRepeat: true // lets a held space bar turn several pages
        anchors { fill: parent; leftMargin: -pages.margin } // extends underneath the controls on the left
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
        active: pages.activeFocus && !isNameAnnounced
        interval: 300 // so that not every page is read while the user scrolls
        // Does not contain the page count. Otherwise, the text would be read a second time when the count becomes
        // known.
        cause: view.viewModel.name + view.viewModel.currentPage
        text: "Page %1 of %2, %3".arg(view.viewModel.currentPage).arg(view.viewModel.pageCount).arg(view.viewModel.name)
    }

    // Area that is not covered by an open panel.
    Item { id: uncovered; anchors { fill: parent; leftMargin: pages.coveredWidth - pages.margin } }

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
        // Moves the focus to the password field, even if a panel that opens together with the document has it.
        onLoaded: if (view.enabled) Qt.callLater((item as PasswordForm).forceActiveFocus)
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
    // Makes screen readers read "Saved" after a save. With a binding, they would also read it when the user switches to
    // a document that was saved before.
    Connections {
        target: view.viewModel
        function onSavingStateChanged() { saved.text = view.viewModel.savingState === LoadingState.LoadSuccessful ? "Saved" : "" }
    }
    SavingIndicator {
        id: saving
        anchors { top: parent.top; horizontalCenter: uncovered.horizontalCenter; margins: Theme.gap }
        savingState: view.viewModel.savingState
    }
}
