import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Window {
    id: window

    property SplashViewModel splash: null
    property WorkspaceViewModel workspace: null

    // Fits on a small tablet at a scale of 200 %, in both orientations. Maximized windows have no minimum size, because
    // Wayland compositors disconnect programs that do not use exactly the size that the compositor has requested.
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
