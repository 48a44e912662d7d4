import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A page or document in a list of thumbnails. Its image is created on demand, in the size in which it is shown.
Thumbnail {
    id: control

    property alias title: control.text
    property alias description: control.detail
    property alias isSelected: control.checked
    property bool isFramedByPicture: false   // the frame gets the aspect ratio of the image, because the page size is unknown
    property bool isIncluded: true           // false for excluded pages, which are shown faintly
    property alias imageRotation: control.pageRotation
    property alias imageSize: control.paper  // page size; only the aspect ratio matters
    property var imageHandler
    property QtObject subject: null          // object that the image belongs to, for lists that recycle their delegates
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
                id: loadingTimer
                property bool isOver: false
                interval: Theme.loadingDelay
                running: image.loadingState === LoadingState.Loading
                onRunningChanged: isOver = isOver && !running
                onTriggered: isOver = true
            }
            Loader {
                anchors.centerIn: parent
                active: loadingTimer.isOver && image.loadingState === LoadingState.Loading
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
