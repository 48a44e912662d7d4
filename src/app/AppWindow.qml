import QtQuick
import QtQuick.Window
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Window {
    id: window

    property SplashViewModel splash: null
    property WorkspaceViewModel workspace: null

    width: 1200
    height: 900
    minimumWidth: 500
    minimumHeight: 500
    visible: true
    title: workspace?.docTitle || "Quillmark"
    color: Theme.desk

    // qmllint disable unqualified
    Loader { anchors.fill: parent; active: window.splash && !window.workspace; sourceComponent: Splash { viewModel: window.splash } }
    Loader { anchors.fill: parent; active: window.workspace; focus: true; sourceComponent: Workspace { viewModel: window.workspace } }
    // qmllint enable unqualified
    FocusKeeper { }
}
