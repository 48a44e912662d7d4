#pragma once

#include <QtQml/qqmlextensionplugin.h>
#include <support/Await.h>
#include <support/Look.h>

// Shows the controls of the toolkit in a real window. Warnings of the QML engine fail the test.
class MarkupDesk : public testing::Test {
protected:
    MarkupDesk()
    {
        _engine.addImportPath("qrc:/qt/qml");
        _engine.setOutputWarningsToStandardError(false);
        QObject::connect(&_engine, &QQmlEngine::warnings, [](const QList<QQmlError>& warnings) {
            for (const auto& warning : warnings)
                ADD_FAILURE() << warning.toString().toStdString();
        });
    }

    void show(const QByteArray& markup, const QVariantMap& properties = {})
    {
        QQmlComponent component(&_engine);
        component.setData("import QtQuick\nimport Quillmark.Toolkit\n" + markup, {});
        take(component, properties);
    }
    void showPage()
    {
        QQmlComponent component(&_engine, QUrl("qrc:/Controls.qml"));
        take(component, {});
        desk.window.resize(view->size().toSize());
    }
    QQuickItem& item(const char* name) const { return *view->findChild<QQuickItem*>(name); }
    void press(const QQuickItem& pressed)
    {
        const QPointF centre = pressed.mapToScene(pressed.boundingRect().center());
        desk.mouseDown(centre);
        desk.mouseUp(centre);
    }
    look::Pictures takePictures(const char* name) { return look::take(desk, _engine, name); }

private:
    void take(QQmlComponent& component, const QVariantMap& properties)
    {
        view.reset(qobject_cast<QQuickItem*>(component.createWithInitialProperties(properties)));
        ASSERT_TRUE(view) << component.errorString().toStdString();
        view->setParentItem(desk.window.contentItem());
        desk.frame();
    }

    QQmlEngine _engine;

protected:
    Desk desk;
    std::unique_ptr<QQuickItem> view;
};
