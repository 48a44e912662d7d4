import QtQuick
import Quillmark.Toolkit

// Image of a hand that demonstrates the program in the tour. The tip of the finger is at the position of this item.
// While the item is enabled, the finger appears to press.
Item {
    id: hand

    states: [
        State { name: "Pointing"; when: !hand.enabled },
        State { name: "Pressing"; when: hand.enabled; PropertyChanges { picture.scale: 0.85; touch.opacity: 1; touch.scale: 1 } }
    ]
    transitions: Transition { NumberAnimation { properties: "scale, opacity"; duration: Theme.normal; easing.type: Theme.easingIn } }

    Rectangle {
        id: touch
        x: -width / 2
        y: -height / 2
        width: 44
        height: width
        radius: width / 2
        color: Theme.selectedText
        opacity: 0
        scale: 0.4
    }
    IconPresenter {
        id: picture
        x: -26
        y: -8
        size: 64
        name: "TouchAnnotation"
        color: Theme.selection
        renderType: Text.QtRendering
        transformOrigin: Item.Top
    }
}
