#pragma once

#include <QtQml/qqmlextensionplugin.h>

// For each program that shows views: the linker would leave out the modules that only markup names.
Q_IMPORT_QML_PLUGIN(Quillmark_FrameworkPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_GeometryPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ServicesPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_DocumentPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ContextPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_PresentationPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ToolkitPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ViewerPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_RadialPlugin)
Q_IMPORT_QML_PLUGIN(Quillmark_ViewsPlugin)
