import QtQuick

// Shows the name of its view model, and takes a moment to come and go.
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
