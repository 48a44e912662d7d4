import QtQuick
import Quillmark.Toolkit
import Quillmark.Views

// Shows the page number. After a tap, the user can enter another one. Only emits the requested page, and does not
// change `pageNumber`.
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
                onEditingFinished: indicator.isEditMode = false // the field has lost the focus
                Keys.onEscapePressed: indicator.isEditMode = false
            }
            // qmllint enable unqualified
            // Delayed, because the field may not be visible yet.
            onLoaded: Qt.callLater((item as TextBox).forceActiveFocus)
        }
        Label {
            anchors.verticalCenter: parent.verticalCenter
            text: "of %1".arg(indicator.pageCount)
            font.weight: Font.Medium
        }
    }

    MouseArea { anchors.fill: parent; enabled: !indicator.isEditMode; onClicked: indicator.isEditMode = true }
}
