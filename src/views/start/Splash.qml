import QtQuick
import QtQuick.Templates as T
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Start screen before the workspace is shown. It has several steps: the news of this version, a form for the user's
// name, and an offer to take the tour.
FocusScope {
    id: splash

    required property SplashViewModel viewModel
    readonly property bool isTouring: viewModel.screen === SplashScreen.Walkthrough

    focus: true

    component Heading: Label { font { pixelSize: Theme.headline; weight: Font.DemiBold } }
    component Emblem: Rectangle {
        width: 56
        height: width
        radius: width / 2
        color: Theme.discClosed
        IconPresenter { anchors.centerIn: parent; name: "Logo"; size: 36; color: Theme.ringInk }
    }

    Rectangle { anchors.fill: parent; color: Theme.desk }
    EmptyStateIllustration {
        visible: !splash.isTouring
        x: (sheet.x - width) / 2
        anchors.verticalCenter: parent.verticalCenter
        unit: 2
        rotation: -4
    }
    Surface {
        id: sheet
        anchors { right: parent.right; top: parent.top; bottom: parent.bottom; margins: Theme.gap }
        visible: !splash.isTouring
        width: Math.min(620, parent.width - 2 * Theme.gap)

        PushButton {
            objectName: "exit"
            anchors { right: parent.right; top: parent.top; margins: Theme.gap }
            visible: splash.viewModel.screen !== SplashScreen.Loading
            quiet: true
            text: "Skip"
            command: splash.viewModel.commandExit
        }
        Column {
            anchors.centerIn: parent
            visible: splash.viewModel.screen === SplashScreen.Loading
            spacing: Theme.wide

            Emblem { }
            LoadingAnimation { anchors.horizontalCenter: parent.horizontalCenter; visible: !splash.viewModel.whatsNewVM }
        }
        Flickable {
            id: welcomePage
            anchors { fill: parent; topMargin: Theme.control + Theme.gap; bottomMargin: Theme.gap }
            visible: splash.viewModel.screen === SplashScreen.Welcome
            contentHeight: Math.max(height, welcome.height + Theme.margin)
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollBar { }

            Column {
                id: welcome
                x: (parent.width - width) / 2
                y: (welcomePage.contentHeight - height) / 2
                width: Math.min(440, parent.width - 2 * Theme.wide)
                spacing: Theme.margin

                Form { }
                // Hidden if the fields for the mailing list would move the button out of a low window.
                Emblem { visible: !splash.viewModel.accountVM?.isSentToCampaign || splash.height > 680 }
                Heading { text: "Welcome to Quillmark" }
                Paragraph {
                    width: parent.width
                    bottomPadding: Theme.gap
                    text: "Your name is saved with your annotations, so that others know who wrote them. You can leave it blank."
                }
                Loader {
                    id: details
                    active: splash.viewModel.accountVM !== null
                    x: -Theme.inset
                    width: parent.width + 2 * Theme.inset
                    onLoaded: Qt.callLater(details.forceActiveFocus) // the news dialog has had the focus before
                    sourceComponent: UserDetails { viewModel: splash.viewModel.accountVM } // qmllint disable unqualified
                }
                PushButton {
                    objectName: "next"
                    anchors.right: parent.right
                    text: "Continue"
                    primary: true
                    command: splash.viewModel.commandNext
                    FormSubmit { }
                }
            }
        }
        Column {
            anchors.centerIn: parent
            visible: splash.viewModel.screen === SplashScreen.PlayWalkthrough
            width: Math.min(440, parent.width - 2 * Theme.wide)
            spacing: Theme.margin

            Emblem { }
            Heading { text: "Take a quick tour?" }
            Paragraph {
                width: parent.width
                bottomPadding: Theme.gap
                text: "It takes about a minute. You can also start it later in the settings, under Help."
            }
            Row {
                anchors.right: parent.right
                spacing: Theme.gap
                PushButton { objectName: "noTour"; text: "Not now"; command: splash.viewModel.commandExit }
                PushButton {
                    objectName: "tour"
                    text: "Take the tour"
                    primary: true
                    command: splash.viewModel.commandNext
                    onVisibleChanged: visible && forceActiveFocus()
                }
            }
        }
    }
    ViewRegion {
        objectName: "walkthrough"
        anchors.fill: parent
        visible: splash.isTouring
        focus: visible
        viewModel: splash.isTouring ? splash.viewModel.walkthroughVM : null
    }
    ViewRegion {
        objectName: "news"
        anchors.fill: parent
        focus: splash.viewModel.whatsNewVM !== null
        viewModel: splash.viewModel.whatsNewVM
    }
}
