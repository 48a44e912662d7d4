import QtQuick

Item {
    required property QtObject viewModel
    readonly property string shown: "badge of " + viewModel.name

    implicitHeight: 50
}
