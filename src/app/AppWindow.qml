import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Window {
    id: window

    property SplashViewModel splash: null
    property WorkspaceViewModel workspace: null

    // What a small tablet leaves of its screen at twice the size, upright and lying. The desktop knows better how large a
    // maximized window is, and Wayland ends a program that insists.
    minimumWidth: visibility === Window.Windowed ? 400 : 0
    minimumHeight: minimumWidth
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
