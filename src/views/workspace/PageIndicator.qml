import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

// The number of the page, and after a tap a place to type another one. It only tells which page is wanted.
FocusScope {
    id: indicator

    property int pageNumber
    property int pageCount
    property bool isEditMode

    signal pageChanged(int pageNumber)

    implicitWidth: Math.max(84, row.width + 2 * Theme.gap)
    implicitHeight: Theme.control
    Accessible.role: Accessible.Button
    Accessible.name: "Page %1 of %2".arg(pageNumber).arg(pageCount)
    Accessible.onPressAction: isEditMode = true
    onPageNumberChanged: isEditMode = false

    PageIndicatorCode {
        id: code
        pageCount: indicator.pageCount
        onPageChanged: page => indicator.pageChanged(page)
        onSubmitted: indicator.isEditMode = false
    }

    Row {
        id: row
        anchors.centerIn: parent
        spacing: Theme.tight

        Label {
            visible: !indicator.isEditMode
            height: Theme.control
            text: indicator.pageNumber
            font.weight: Font.Medium
        }
        Loader {
            focus: true
            active: indicator.isEditMode
            visible: active
            // qmllint disable unqualified
            sourceComponent: TextBox {
                objectName: "input"
                width: 64
                height: 36
                text: indicator.pageNumber
                horizontalAlignment: TextInput.AlignHCenter
                inputMethodHints: Qt.ImhDigitsOnly
                Accessible.name: "Page"
                Component.onCompleted: selectAll()
                Keys.onReturnPressed: code.submit(text)
                Keys.onEnterPressed: code.submit(text)
                onEditingFinished: indicator.isEditMode = false // somebody has left it
                Keys.onEscapePressed: indicator.isEditMode = false
            }
            // qmllint enable unqualified
            onLoaded: Qt.callLater((item as TextBox).forceActiveFocus) // it may have to appear first
        }
        Label {
            anchors.verticalCenter: parent.verticalCenter
            text: "of %1".arg(indicator.pageCount)
            font.weight: Font.Medium
        }
    }

    MouseArea { anchors.fill: parent; enabled: !indicator.isEditMode; onClicked: indicator.isEditMode = true }
}
