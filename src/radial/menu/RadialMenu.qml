import QtQuick
import Quillmark.Presentation
import Quillmark.Radial
import Quillmark.Toolkit

// Disc with all tools, which floats over the page. Tapping a tool selects it, and tapping the outer ring next to it
// opens its options or related tools. A closed menu only shows the button in its center. The menu can be dragged.
FlickAndBounce {
    id: menu

    required property WorkspaceViewModel viewModel
    required property Item pages // a double tap on this item opens the menu, if the user has chosen that in the settings

    // Smallest scale in animations. Not 0, because Qt cannot map the mouse position into an item with a scale of 0, and
    // would highlight a segment of the ring although the mouse is elsewhere.
    readonly property real smallest: 0.001

    // Area that the open menu covers, in the parent's coordinates.
    readonly property rect covered: code.isOpen ? Qt.rect(x + offset.x, y + offset.y, width, height) : Qt.rect(0, 0, 0, 0)

    signal typingEnded() // emitted after the user has typed a number, so that the parent takes the focus back

    width: 324 // also while closed, because resizing the panel would reset its position
    height: 324
    containmentMask: pressArea

    // Area that receives presses. It covers the disc until the closing animation has ended, otherwise taps on the disc
    // would reach the page.
    RadialSector { id: pressArea; anchors.fill: parent; visible: false; outer: disc.visible ? 162 : 30 }

    Item {
        id: disc
        objectName: "disc"
        anchors.fill: parent
        enabled: code.isOpen

        state: code.isOpen ? "open" : "closed"
        states: [
            State { name: "open"; PropertyChanges { disc { visible: true; scale: 1; rotation: 0 } } },
            // Not 180 degrees, because Qt's software renderer would then read beyond the end of the image at this small scale,
            // and hang or crash.
            State { name: "closed"; PropertyChanges { disc { visible: false; scale: menu.smallest; rotation: -179 } } }
        ]
        transitions: [
            Transition {
                to: "open"
                NumberAnimation { property: "rotation"; duration: 200; easing.type: Easing.OutCirc }
                NumberAnimation { property: "scale"; duration: 200; easing.type: Easing.OutCubic }
            },
            Transition {
                to: "closed"
                SequentialAnimation {
                    ParallelAnimation {
                        NumberAnimation { property: "rotation"; duration: code.closingMs; easing.type: Easing.InCirc }
                        NumberAnimation { property: "scale"; duration: code.closingMs; easing.type: Easing.InCubic }
                    }
                    PropertyAction { property: "visible" }
                }
            }
        ]

        RadialBackground {
            anchors { fill: parent; margins: -Theme.wide }
            inner: 126
            outer: 162
            pieces: code.hasValueRing ? 20 : 8
            outerBackground: code.theme.outerBackground
            outerBorder: code.theme.outerBorder
            outerDivider: code.theme.outerDivider
            innerBackground: code.theme.innerBackground
        }

        Item {
            id: page
            objectName: "page"
            anchors.fill: parent
            NumberAnimation on scale {
                id: arrival
                running: false
                from: menu.smallest
                to: 1
                duration: 300
                easing { type: Easing.OutBack; overshoot: 1.6 }
            }

            // qmllint disable unqualified
            Repeater {
                id: tools
                model: code.buttons
                RadialInnerButton {
                    required property RadialButton item
                    required property int index
                    KeyNavigation.left: tools.count === 8 ? tools.itemAt((index + 7) % 8) : null
                    KeyNavigation.right: tools.count === 8 ? tools.itemAt((index + 1) % 8) : null
                    KeyNavigation.up: ring.count === 8 ? ring.itemAt(index) : null
                    KeyNavigation.down: centre
                    fallbackFocusItem: centre
                    objectName: "tap" + item.angle
                    anchors.fill: page
                    visible: item.isShown
                    button: item
                    onPressed: code.press(item)
                    onClicked: code.tap(item)
                    // If the first tap of a double tap has opened another menu page, the second tap must not press a button there.
                    onClickedAgain: arrival.running || code.tap(item)
                    onTyped: code.endTyping()
                    onCustomValueChanged: text => code.type(item, text)
                }
            }
            Repeater {
                id: ring
                model: code.buttons
                RadialOuterExpandButton {
                    required property RadialButton item
                    required property int index
                    KeyNavigation.left: ring.count === 8 ? ring.itemAt((index + 7) % 8) : null
                    KeyNavigation.right: ring.count === 8 ? ring.itemAt((index + 1) % 8) : null
                    KeyNavigation.down: tools.itemAt(index)
                    fallbackFocusItem: centre
                    objectName: "expand" + item.angle
                    anchors.fill: page
                    visible: item.isShown && item.isExpandable
                    angle: item.angle
                    theme: code.theme
                    text: "More: %1".arg(item.label)
                    leadsToTool: item.leadsToTool
                    onClicked: code.expand(item)
                }
            }
            Repeater {
                id: steps
                model: code.hasValueRing ? code.steps : null
                RadialMeterSlice {
                    required property RadialStep item
                    required property int index
                    KeyNavigation.left: steps.count === 20 ? steps.itemAt((index + 19) % 20) : null
                    KeyNavigation.right: steps.count === 20 ? steps.itemAt((index + 1) % 20) : null
                    KeyNavigation.down: centre
                    objectName: "step" + item.angle
                    anchors.fill: parent
                    visible: item.value > 0
                    step: item
                    theme: code.theme
                    page: code.page
                    onClicked: code.pick(item)
                }
            }
            // qmllint enable unqualified
            Item {
                objectName: "needle"
                anchors.centerIn: parent
                visible: code.isNeedleShown
                rotation: code.needleAngle
                Behavior on rotation { RotationAnimation { duration: Theme.quick; direction: RotationAnimation.Shortest } }
                Rectangle { x: -1.5; y: -92; width: 3; height: 58; radius: 1.5; color: code.theme.iconForeground; antialiasing: true }
            }
        }
    }

    // The button in the center. Tab moves the focus to it, and the arrow keys move the focus on to the other parts.
    RadialPart {
        id: centre
        objectName: "centre"
        activeFocusOnTab: true
        readonly property Repeater parts: code.hasValueRing ? steps : tools
        readonly property Item first: parts.count > 0 ? parts.itemAt(0) : null
        // `KeyNavigation` cannot be used here, because it also sets the reverse directions, and so would overwrite the
        // `KeyNavigation` of the first part.
        Keys.onUpPressed: first.forceActiveFocus(Qt.TabFocusReason)
        Keys.onRightPressed: first.forceActiveFocus(Qt.TabFocusReason)
        Keys.onDownPressed: first.forceActiveFocus(Qt.TabFocusReason)
        Keys.onLeftPressed: first.forceActiveFocus(Qt.TabFocusReason)
        onClicked: code.tapCentre()
        anchors.centerIn: parent
        width: code.isOpen ? 60 : Theme.control
        height: width
        Accessible.role: Accessible.Button
        Accessible.name: code.canGoBack && code.isOpen ? "Back" : code.isOpen ? "Close tools" : "Tools"
        Accessible.focusable: true
        Accessible.onPressAction: act()

        Surface { anchors.fill: parent; visible: !code.isOpen; radius: width / 2; color: code.theme.collapsedBackground }
        Rectangle {
            anchors.fill: parent
            visible: !code.isOpen
            radius: width / 2
            color: code.theme.collapsedBackground
            border { width: 1; color: code.theme.collapsedBorder }
        }
        Rectangle {
            anchors.fill: parent
            radius: width / 2
            visible: area.containsMouse && !area.pressed
            color: code.isOpen ? Theme.discHover : "#1affffff"
        }
        FocusRing {
            anchors.margins: code.isOpen ? -1 : -4 // keeps a distance from the dark border
            radius: width / 2
            visible: centre.activeFocus
            border.color: Theme.selection // the default color is too light for the white disc in the dark theme
        }
        IconPresenter {
            anchors.centerIn: parent
            name: code.isOpen && code.canGoBack ? "Back" : "Logo"
            size: !code.isOpen || code.canGoBack ? 28 : 36
            color: code.isOpen ? code.theme.innerLogo : code.theme.collapsedForeground
        }
        ToolBadge {
            objectName: "currentTool"
            anchors { right: parent.right; bottom: parent.bottom; margins: -3 }
            visible: !code.isOpen && code.toolIcon !== ""
            width: 24
            height: 24
            icon: code.toolIcon
            iconSize: 16
            value: code.toolColor.a > 0 ? code.toolColor : Theme.disc
        }
        RadialTouch {
            id: area
            anchors.centerIn: parent
            width: 60
            height: 60
            containmentMask: touchArea
            onTapped: centre.clicked()
            // The second tap of a double tap may go back to the previous menu page, but must not close a menu that the
            // first tap has opened.
            onDoubleClicked: code.canGoBack && centre.clicked()
            // Larger than the closed menu's button, to include the icon of the current tool at its edge.
            RadialSector { id: touchArea; anchors.fill: parent; visible: false; outer: 30 }
        }
    }

    // Must be the last child, so that it is destroyed last: it owns the objects that the buttons show.
    RadialMenuCode {
        id: code
        panel: menu
        pages: menu.pages
        viewModel: menu.viewModel
        onPageChanged: arrival.restart()
        onTypingEnded: menu.typingEnded()
    }
}
