import QtQuick
import Quillmark.Presentation
import Quillmark.Radial
import Quillmark.Toolkit

// Menu of the rotary dial, a device next to the keyboard or on the screen. The menu selects the value that the dial
// changes. Rotating the dial highlights an entry, and pressing it selects that entry. Entries can also be tapped.
Surface {
    id: menu

    required property WorkspaceViewModel viewModel

    visible: code.highlighted >= 0
    width: row.width + 2 * Theme.gap
    height: row.height + 2 * Theme.gap
    elevation: 2

    RotaryDialMenuCode { id: code; viewModel: menu.viewModel; isEnabled: menu.enabled }
    Shortcut { sequence: "Escape"; enabled: menu.visible; onActivated: code.close() }
    MouseArea { objectName: "beside"; anchors { fill: parent; margins: -10000 } z: -1; onPressed: code.close() }

    Row {
        id: row
        x: Theme.gap
        y: Theme.gap

        // qmllint disable unqualified
        Repeater {
            model: code.labels
            Rectangle {
                id: entry
                required property int index
                required property string modelData
                readonly property bool isHighlighted: index === code.highlighted
                objectName: "dial" + index
                width: 96
                height: 72
                radius: Theme.radius
                color: isHighlighted ? Theme.accentSoft : "transparent"
                Accessible.role: Accessible.Button
                Accessible.name: modelData
                Accessible.onPressAction: code.pick(index)

                IconPresenter {
                    anchors.horizontalCenter: parent.horizontalCenter
                    y: 12
                    name: code.icons[entry.index] ?? ""
                    color: entry.isHighlighted ? Theme.accentSoftInk : Theme.text
                }
                Label {
                    anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 10 }
                    text: entry.modelData
                    color: entry.isHighlighted ? Theme.accentSoftInk : Theme.text
                    font { pixelSize: Theme.caption; weight: entry.isHighlighted ? Font.DemiBold : Font.Normal }
                }
                MouseArea { anchors.fill: parent; onClicked: code.pick(entry.index) }
            }
        }
        // qmllint enable unqualified
    }
}
