#pragma once

#include <QDir>
#include <QFile>
#include <QQmlComponent>
#include <QQmlEngine>
#include <support/Desk.h>

// Saves screenshots of views and controls in both themes to build/check/look, for visual inspection.
namespace look {

// Sets the theme, and fills the window with the theme color `ground`: "panel" for views without a background of their
// own, "desk" for the workspace.
inline void setTheme(Desk& desk, QQmlEngine& engine, bool isDark, const char* ground = "panel")
{
    QQmlComponent component(&engine);
    component.setData(
        "import QtQml\nimport Quillmark.Toolkit\nQtObject { readonly property QtObject theme: Theme }", {});
    const std::unique_ptr<QObject> holder(component.create());
    auto* const theme = holder->property("theme").value<QObject*>();
    theme->setProperty("dark", isDark);
    desk.window.setColor(theme->property(ground).value<QColor>());
}

struct Pictures {
    QImage light;
    QImage dark;
};

inline QString fileOf(const QString& name, bool isDark)
{
    const QDir folder(QCoreApplication::applicationDirPath() + "/../../look");
    EXPECT_TRUE(folder.mkpath("."));
    return folder.filePath(name + (isDark ? "-dark.png" : "-light.png"));
}

inline QImage pictureOf(const QImage& window, const QQuickItem& item)
{
    return window.copy(item.mapRectToScene(item.boundingRect()).toAlignedRect());
}

// Returns the name of the view that the item shows: its type name without the numeric suffix that QML adds. Returns an
// empty string for other items, and for `ViewRegion`, which can show any view.
inline QString viewNameOf(const QQuickItem& item)
{
    const QByteArray type = item.metaObject()->className();
    const auto end = type.indexOf("_QML");
    const bool isView = item.metaObject()->indexOfProperty("viewModel") >= 0 && !item.inherits("ViewRegion");
    return end > 0 && isView ? type.left(end) : QString();
}

// Saves screenshots of the views inside an item, so that they need no test of their own.
inline void saveViewsIn(const QQuickItem& item, const QImage& window, bool isDark)
{
    for (const auto* child : item.childItems()) {
        if (!child->isVisible())
            continue;
        const QString name = viewNameOf(*child);
        if (!name.isEmpty() && !QFile::exists(fileOf(name, isDark)))
            pictureOf(window, *child).save(fileOf(name, isDark));
        saveViewsIn(*child, window, isDark);
    }
}

// Waits until color transitions have ended, which takes longer on a busy machine. Gives up if the image keeps changing.
inline QImage settledPicture(QQuickWindow& window)
{
    QImage before;
    QImage now;
    for (int tries = 0; tries < 10 && (before.isNull() || now != before); ++tries) {
        before = now;
        QTest::qWait(150);
        now = window.grabWindow();
    }
    return now;
}

// Takes screenshots of the window, or of one item in it.
inline Pictures take(Desk& desk, QQmlEngine& engine, const QString& name, const QQuickItem* item = nullptr)
{
    const auto picture = [&](bool isDark) {
        setTheme(desk, engine, isDark, name == "Workspace" ? "desk" : "panel");
        const QImage window = settledPicture(desk.window);
        const QImage taken = item ? pictureOf(window, *item) : window;
        EXPECT_TRUE(taken.save(fileOf(name, isDark)));
        if (item)
            saveViewsIn(*item, window, isDark);
        return taken;
    };
    const QImage dark = picture(true);
    return {picture(false), dark};
}

} // namespace look
