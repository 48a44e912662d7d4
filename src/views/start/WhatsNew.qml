import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Dialog with a slide for each new feature of the version. The button of the last slide closes the dialog. Without
// slides, the dialog closes immediately.
DialogFrame {
    id: dialog

    required property WhatsNewViewModel viewModel
    readonly property bool isLast: slides.currentIndex >= slides.count - 1
    readonly property NewsSlide slide: (slides.currentItem as Loader)?.item as NewsSlide

    function go(step: int) { slides.currentIndex += step }

    visible: slides.count > 0
    about: viewModel.versionInfo === "" ? "" : "Version " + viewModel.versionInfo
    title: viewModel.isFirstStart ? "Good to know" : "What's new"
    asides: PushButton {
        objectName: "releaseNotes"
        visible: dialog.viewModel.commandShowReleaseNotes.isEnabled
        quiet: true
        text: "Release notes"
        command: dialog.viewModel.commandShowReleaseNotes
    }
    buttons: [
        PushButton {
            objectName: "previousSlide"
            visible: slides.count > 1
            enabled: slides.currentIndex > 0
            text: "Back"
            onClicked: dialog.go(-1)
        },
        PushButton {
            objectName: "nextSlide"
            focus: true
            text: dialog.isLast ? "Done" : "Next"
            primary: true
            onClicked: dialog.isLast ? dialog.viewModel.closeDialog() : dialog.go(1)
            FormSubmit { }
        }
    ]
    Keys.onEscapePressed: viewModel.closeDialog()
    Component.onCompleted: if (slides.count === 0) viewModel.closeDialog()

    WhatsNewCode { id: code }
    ReadOut { text: dialog.slide ? dialog.slide.title + ". " + dialog.slide.text : "" }

    FixedFlipView {
        id: slides
        objectName: "slides"
        x: Theme.inset
        width: parent.width - 2 * x
        height: 300
        model: code.slides
        delegate: Loader {
            required property url modelData
            width: ListView.view.width
            height: ListView.view.height
            source: modelData
        }
    }
    Row {
        anchors.horizontalCenter: parent.horizontalCenter
        visible: slides.count > 1

        // qmllint disable unqualified
        Repeater {
            objectName: "dots"
            model: slides.count
            IconButton {
                id: dot
                required property int index
                width: 28
                height: 28
                text: "Slide " + (index + 1)
                onClicked: slides.currentIndex = index
                contentItem: Item {
                    Rectangle {
                        anchors.centerIn: parent
                        width: 8
                        height: 8
                        radius: 4
                        color: dot.index === slides.currentIndex ? Theme.accent : Theme.outline
                    }
                }
            }
        }
        // qmllint enable unqualified
    }
}
