import QtQuick

// Shows the name of its view model, with a short fade animation when it appears and disappears.
Item {
    id: card
    required property QtObject viewModel
    readonly property string shown: viewModel.name

    implicitWidth: 120
    implicitHeight: 30
    opacity: 0
    states: [
        State { name: "Activated"; PropertyChanges { target: card; opacity: 1 } },
        State { name: "Deactivated" }
    ]
    transitions: Transition { NumberAnimation { property: "opacity"; duration: 50 } }
}
