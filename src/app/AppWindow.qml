import QtQuick
import QtQuick.Window
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Window {
    id: window

    property SplashViewModel splash: null
    property WorkspaceViewModel workspace: null

    minimumWidth: 400 // what a small tablet leaves of its screen at twice the size, upright and lying
    minimumHeight: 400
    title: workspace?.docTitle || "Quillmark"
    color: Theme.desk

    // qmllint disable unqualified
    Loader {
        anchors.fill: parent
        active: window.splash && !window.workspace
        focus: active
        sourceComponent: Splash { viewModel: window.splash }
    }
    Loader { anchors.fill: parent; active: window.workspace; focus: active; sourceComponent: Workspace { viewModel: window.workspace } }
    // qmllint enable unqualified
}
