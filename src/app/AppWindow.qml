import QtQuick
import QtQuick.Window
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Window {
    id: window

    required property WorkspaceViewModel viewModel

    width: 1200
    height: 900
    minimumWidth: 500
    minimumHeight: 500
    visible: true
    title: viewModel.docTitle || "Quillmark"
    color: Theme.desk

    Workspace { anchors.fill: parent; viewModel: window.viewModel }
    FocusKeeper { }
}
