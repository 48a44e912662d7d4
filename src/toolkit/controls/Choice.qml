import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Quillmark.Toolkit

// A combo box. For two to four entries, use tabs or icon buttons instead, because these show all entries.
T.ComboBox {
    id: control

    property var value // value of the selected entry, if the selection is stored outside of this control
    property var icons: [] // one for each entry, or none at all

    signal edited(var value)

    function showValue() {
        if (value !== undefined)
            currentIndex = indexOfValue(value)
    }

    implicitWidth: 200
    implicitHeight: Theme.control
    leftPadding: Theme.inset
    rightPadding: Theme.control
    opacity: DisabledLook.opacity
    onValueChanged: showValue()
    onModelChanged: showValue()
    Component.onCompleted: showValue()
    onActivated: {
        edited(currentValue)
        showValue()
    }

    ReadOut { active: control.activeFocus; text: control.popup.visible ? control.textAt(control.highlightedIndex) : control.displayText }

    contentItem: RowLayout {
        spacing: Theme.inset

        IconPresenter { visible: name !== ""; name: control.icons[control.currentIndex] ?? "" }
        Label { Layout.fillWidth: true; text: control.displayText }
    }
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

    // qmllint disable unqualified
    delegate: ListItem {
        required property int index
        required property string modelData

        width: ListView.view?.width ?? implicitWidth
        leftPadding: Theme.inset + (control.icons.length > 0 && icon.name === "" ? Theme.icon + Theme.inset : 0)
        icon.name: control.icons[index] ?? ""
        text: modelData
        checked: ListView.isCurrentItem
    }
    // qmllint enable unqualified

    popup: Flyout {
        y: control.height + Theme.tight
        width: control.width
        padding: Theme.tight

        contentItem: ListView {
            implicitHeight: Math.min(contentHeight, 6.5 * Theme.control) // the half row shows that there are more
            clip: true
            model: control.delegateModel
            currentIndex: control.highlightedIndex
            T.ScrollBar.vertical: ScrollBar { }
            Component.onDestruction: model = null // Qt crashes if a screen reader accesses partly destroyed rows
        }
    }
}
