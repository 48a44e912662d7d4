import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Tour of the program: a hand demonstrates the functions on a small stage. Each step sets all positions, so that it
// looks right whichever step was shown before.
FocusScope {
    id: tour

    required property WalkthroughViewModel viewModel
    readonly property int step: viewModel.screenIndex
    readonly property int last: viewModel.screenCount - 1
    readonly property int firstItem: 3 // first step that explains a button of the main menu

    readonly property string welcome: "Read your documents, and write on them as on paper."
    readonly property string farewell: "Open a document of your own to get started."
                                       + (viewModel.commandTutorials.isEnabled ? " For more, see the help page." : "")
    readonly property bool isPlaying: step > 0 && step < last
    // Position of the finger tip on the stage.
    readonly property point target: step < 2 ? Qt.point(ink.x, ink.y) : step === 2 ? Qt.point(menu.x + 126, menu.y + 126)
        : Qt.point(rail.x + 40, rail.y + itemTop(Math.min(step, last - 1) - firstItem) + 36)

    function itemTop(index: int): real { return index < 5 ? Theme.tight + index * 50 : rail.height - (7 - index) * 50 - Theme.tight }

    focus: true
    Accessible.role: Accessible.Dialog
    Accessible.name: title.text
    onStepChanged: Qt.callLater(timeline.restart) // qmllint disable
    Component.onCompleted: timeline.start()
    Keys.onRightPressed: viewModel.commandNext.execute()
    Keys.onLeftPressed: viewModel.commandPrevious.execute()
    Keys.onReturnPressed: (step < last ? viewModel.commandNext : viewModel.commandExit).execute()
    Keys.onEnterPressed: event => Keys.returnPressed(event)
    Keys.onEscapePressed: viewModel.commandExit.execute()

    // Starts when all bindings have been updated for the new step.
    SequentialAnimation {
        id: timeline

        PropertyAction { target: hand; property: "enabled"; value: false }
        PropertyAction { target: ink; property: "progress"; value: tour.step > 1 ? 1 : 0 }
        ParallelAnimation {
            NumberAnimation { target: hand; property: "x"; to: tour.target.x; duration: 600; easing.type: Easing.InOutCubic }
            NumberAnimation { target: hand; property: "y"; to: tour.target.y; duration: 600; easing.type: Easing.InOutCubic }
        }
        PropertyAction { target: hand; property: "enabled"; value: tour.isPlaying }
        PropertyAction { target: menu; property: "enabled"; value: tour.step === 2 }
        NumberAnimation { target: ink; property: "progress"; to: tour.step > 0 ? 1 : 0; duration: tour.step === 1 ? 2400 : 0 }
    }

    Rectangle { anchors.fill: parent; color: Theme.panel }

    TourSurface {
        id: stage
        objectName: "stage"
        anchors { centerIn: parent; verticalCenterOffset: -Theme.margin } // leaves room for the text below
        width: 860
        height: 600
        scale: Math.min(1, (tour.width - 2 * Theme.margin) / width, (tour.height - 192) / height)
        innerContent: Item {
            anchors.fill: parent

            // Comes first, so that the explanations of the menu buttons are drawn over it.
            HandwrittenWord { id: ink; objectName: "ink"; x: 292; y: 222 }
            Surface {
                id: rail
                x: Theme.margin
                y: Theme.margin
                width: Theme.rail
                height: parent.height - 2 * y

                // qmllint disable unqualified
                Repeater {
                    id: items
                    model: [
                        { icon: "Tabs", title: "Documents and layout",
                          text: "Switch between open documents, and choose page layout, fit and night mode." },
                        { icon: "Pages", title: "Pages",
                          text: "Find a page by its thumbnail. “All pages” lets you rearrange them." },
                        { icon: "Options", title: "Document",
                          text: "Save, print and share it, and manage its annotations and pages." },
                        { icon: "Navigation", title: "Bookmarks and search",
                          text: "Go to bookmarks and annotations, or search the text." },
                        { icon: "Save", title: "Save",
                          text: "Your work is kept automatically. This saves it to your file." },
                        { icon: "TouchAnnotation", title: "Write with a finger",
                          text: "No pen? Write with a finger, and scroll with two." },
                        { icon: "Fullscreen", title: "Full screen",
                          text: "Nothing but you and the page." }
                    ]
                    TourMenuItem {
                        required property int index
                        required property var modelData
                        x: Theme.tight
                        y: tour.itemTop(index)
                        enabled: tour.step === tour.firstItem + index
                        isInverted: index > 4
                        icon: modelData.icon
                        title: modelData.title
                        description: modelData.text
                    }
                }
                // qmllint enable unqualified
            }
            TourRadialMenu { id: menu; objectName: "menu"; x: 470; y: 250; enabled: false; visible: tour.isPlaying }
            // In the handwriting step, the hand follows the tip of the pen.
            TourHandPointer {
                id: hand
                objectName: "hand"
                x: 620
                y: 520
                enabled: false
                visible: tour.isPlaying
                transform: Translate { x: tour.step === 1 ? ink.tip.x : 0; y: tour.step === 1 ? ink.tip.y : 0 }
            }
        }
    }

    // Text of the first and the last step, in front of the stage.
    Surface {
        anchors.centerIn: parent
        visible: opacity > 0
        opacity: tour.step === 0 || tour.step === tour.last ? 1 : 0
        elevation: 3
        width: Math.min(440, tour.width - 2 * Theme.margin)
        height: words.height + 2 * Theme.wide
        Behavior on opacity { NumberAnimation { duration: Theme.slow } }

        Column {
            id: words
            x: Theme.wide
            y: Theme.wide
            width: parent.width - 2 * x
            spacing: Theme.margin
            IconPresenter { name: "Logo"; size: 56; color: Theme.accent }
            Label {
                id: title
                objectName: "title"
                text: tour.step === 0 ? "This is Quillmark" : "You're all set"
                font { pixelSize: Theme.headline; weight: Font.DemiBold }
            }
            Paragraph { width: parent.width; text: tour.step === 0 ? tour.welcome : tour.farewell }
            PushButton {
                objectName: "tutorials"
                visible: tour.step === tour.last && enabled
                text: "Open help page"
                command: tour.viewModel.commandTutorials
            }
        }
    }
    ReadOut {
        readonly property var item: items.model[tour.step - tour.firstItem] // item that the stage explains
        text: item ? item.title + ". " + item.text : tour.step < tour.last ? hint.text : title.text + ". " + tour.farewell
    }
    Label {
        id: hint
        // Repeats the explanation if the stage is so small that it would be hard to read there.
        readonly property string explained: stage.scale < 0.8 ? items.model[tour.step - tour.firstItem]?.text ?? "" : ""
        anchors { horizontalCenter: parent.horizontalCenter; bottom: buttons.top; bottomMargin: Theme.gap }
        width: parent.width - 2 * Theme.margin
        text: [
            "",
            "Just write with your pen. No need to choose a tool.",
            "Tap the round button for all your tools."
        ][tour.step] ?? explained
        font.pixelSize: explained ? Theme.body : Theme.title
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }

    PushButton {
        objectName: "skip"
        anchors { right: parent.right; top: parent.top; margins: Theme.gap }
        visible: tour.step < tour.last
        quiet: true
        text: "Skip"
        command: tour.viewModel.commandExit
    }
    Row {
        id: buttons
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: Theme.wide }
        spacing: Theme.gap
        PushButton { objectName: "restart"; visible: tour.step === tour.last; text: "Start over"; command: tour.viewModel.commandRestart }
        PushButton { objectName: "previousStep"; visible: tour.step < tour.last; text: "Back"; command: tour.viewModel.commandPrevious }
        PushButton {
            objectName: "nextStep"
            visible: tour.step < tour.last
            text: "Next"
            primary: true
            command: tour.viewModel.commandNext
        }
        PushButton {
            objectName: "begin"
            visible: tour.step === tour.last
            text: "Begin"
            primary: true
            command: tour.viewModel.commandExit
        }
    }
}
