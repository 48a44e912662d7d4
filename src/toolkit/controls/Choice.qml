import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// One of several words. For two to four, tabs or icon buttons side by side are better: nothing is hidden.
T.ComboBox {
    id: control

    property var value // of the chosen entry, when somebody else keeps it

    signal edited(var value)

    function showValue() {
        if (value !== undefined)
            currentIndex = indexOfValue(value)
    }

    implicitWidth: 200
    implicitHeight: Theme.control
    leftPadding: Theme.inset
    rightPadding: Theme.control
    opacity: enabled ? 1 : 0.4
    onValueChanged: showValue()
    onModelChanged: showValue()
    Component.onCompleted: showValue()
    onActivated: {
        edited(currentValue)
        showValue()
    }

    contentItem: Label { text: control.displayText }
    indicator: IconPresenter {
        x: control.width - width - Theme.inset
        anchors.verticalCenter: parent?.verticalCenter
        name: "ArrowDown"
        size: Theme.iconSmall
        color: Theme.textMuted
    }

    background: Rectangle {
        radius: Theme.radius
        color: Theme.field
        border { width: control.popup.visible || control.visualFocus ? 2 : 1; color: border.width > 1 ? Theme.accent : Theme.outline }
    }

    delegate: ListItem {
        required property string modelData

        width: ListView.view?.width ?? implicitWidth
        text: modelData
        checked: ListView.isCurrentItem
    }

    popup: Flyout {
        y: control.height + Theme.tight
        width: control.width
        padding: Theme.tight

        contentItem: ListView {
            implicitHeight: Math.min(contentHeight, 6.5 * Theme.control) // half a row tells that there is more
            clip: true
            model: control.delegateModel
            currentIndex: control.highlightedIndex
            T.ScrollBar.vertical: ScrollBar { }
        }
    }
}
