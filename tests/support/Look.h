#pragma once

#include <QDir>
#include <QQmlComponent>
#include <QQmlEngine>
#include <support/Desk.h>

// Pictures of views and controls in both themes, for whoever wants to see them: build/check/look.
namespace look {

// Views without a ground of their own lie on a panel.
inline void setTheme(Desk& desk, QQmlEngine& engine, bool isDark)
{
    QQmlComponent component(&engine);
    component.setData(
        "import QtQml\nimport Quillmark.Toolkit\nQtObject { readonly property QtObject theme: Theme }", {});
    const std::unique_ptr<QObject> holder(component.create());
    auto* const theme = holder->property("theme").value<QObject*>();
    theme->setProperty("dark", isDark);
    desk.window.setColor(theme->property("panel").value<QColor>());
}

struct Pictures {
    QImage light;
    QImage dark;
};

// Of the window, or of one item in it.
inline Pictures take(Desk& desk, QQmlEngine& engine, const QString& name, const QQuickItem* item = nullptr)
{
    const QDir folder(QCoreApplication::applicationDirPath() + "/../../look");
    EXPECT_TRUE(folder.mkpath("."));
    const auto picture = [&](bool isDark) {
        setTheme(desk, engine, isDark);
        QTest::qWait(300); // colours fade
        QImage taken = desk.window.grabWindow();
        if (item)
            taken = taken.copy(item->mapRectToScene(item->boundingRect()).toAlignedRect());
        EXPECT_TRUE(taken.save(folder.filePath(name + (isDark ? "-dark.png" : "-light.png"))));
        return taken;
    };
    const QImage dark = picture(true);
    return {picture(false), dark};
}

} // namespace look
