import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A page or a document in a list of pictures: its picture comes when it is needed, in the size in which it is shown.
Thumbnail {
    id: control

    property alias title: control.text
    property alias description: control.detail
    property alias isSelected: control.checked
    property bool isFramedByPicture: false   // where nobody knows the shape of the page before it is drawn
    property bool isIncluded: true           // what stays out of the result is pale
    property alias imageRotation: control.turned
    property alias imageSize: control.paper  // of the page: only its shape counts
    property var imageHandler
    property QtObject subject: null          // whose picture it is, where lists use their items again
    property int updateDelay: 0
    property T.Popup optionsFlyout: null
    property bool allowOptions: true

    // qmllint disable unqualified
    picture: Component {
        ImageAsync {
            id: image
            subject: control.subject
            imageHandler: control.imageHandler
            updateDelay: control.updateDelay
            stretch: ImageAsync.Uniform
            opacity: control.isIncluded ? 1 : 0.35
            Behavior on opacity { NumberAnimation { duration: Theme.normal } }
            Binding {
                target: control
                property: "frame"
                value: Qt.size(image.actualPixelWidth / image.Screen.devicePixelRatio + 2,
                               image.actualPixelHeight / image.Screen.devicePixelRatio + 2)
                when: control.isFramedByPicture && image.actualPixelWidth > 0
            }

            Timer {
                id: patience
                property bool isOver: false
                interval: Theme.patience
                running: image.loadingState === LoadingState.Loading
                onRunningChanged: isOver = isOver && !running
                onTriggered: isOver = true
            }
            Loader {
                anchors.centerIn: parent
                active: patience.isOver && image.loadingState === LoadingState.Loading
                sourceComponent: LoadingAnimation { size: Math.min(32, image.width / 2); color: Theme.selection }
            }
        }
    }
    // qmllint enable unqualified

    IconButton {
        visible: control.allowOptions && control.optionsFlyout !== null
        icon.name: "More"
        text: "More"
        onClicked: control.optionsFlyout.open()
    }
}
