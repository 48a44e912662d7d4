#pragma once

#include <framework/ViewModelBase.h>
#include <support/Look.h>
#include <support/ProgramFixture.h>

// Shows views in a real window. Warnings of the QML engine, such as those about missing properties, fail the test.
class ViewTest : public ProgramTest {
protected:
    ViewTest()
    {
        _engine.addImportPath("qrc:/qt/qml");
        _engine.setOutputWarningsToStandardError(false);
        QObject::connect(&_engine, &QQmlEngine::warnings, [](const QList<QQmlError>& warnings) {
            for (const auto& warning : warnings)
                ADD_FAILURE() << warning.toString().toStdString();
        });
    }

    // Shows the view of the view model in the whole window, and activates the view model. If the view model has several
    // views, `view` is the name of one of them.
    void show(ViewModelBase& viewModel, const QString& view = {})
    {
        show("ViewRegion { }",
            {{QStringLiteral("viewModel"), QVariant::fromValue(&viewModel)}, {QStringLiteral("view"), view}});
        await(viewModel.activate());
        _view = _shown->property("content").value<QQuickItem*>();
        ASSERT_TRUE(_view) << viewModel.metaObject()->className() << " has no view.";
        _desk.frame();
    }
    // Shows the item that the QML code `markup` describes. The code can use all QML types of the program.
    void show(const QByteArray& markup, const QVariantMap& properties)
    {
        QQmlComponent component(&_engine);
        component.setData("import QtQuick\nimport Quillmark.Presentation\nimport Quillmark.Views\n" + markup, {});
        _shown.reset(qobject_cast<QQuickItem*>(component.createWithInitialProperties(properties)));
        ASSERT_TRUE(_shown) << component.errorString().toStdString();
        _view = _shown.get();
        _shown->setParentItem(_desk.window.contentItem());
        _shown->setSize(_desk.window.size());
        _desk.frame(); // makes lists create their items
    }
    void hide() { _shown.reset(); }
    void resize(int width, int height)
    {
        _desk.window.resize(width, height);
        if (_shown)
            _shown->setSize({double(width), double(height)});
    }

    // Saves a light and a dark screenshot of the view. One test of each view must call this, at a moment when the view
    // shows typical content. `./check` reports views without screenshots.
    void takePictures() { takePictures(*_view); }
    // Saves the same screenshots of a view that is part of the shown view.
    void takePictures(const QQuickItem& view)
    {
        const QByteArray type = view.metaObject()->className(); // contains a numeric suffix after the file name
        look::take(_desk, _engine, type.left(type.indexOf("_QML")), &view);
    }

    QQuickItem& view() const { return *_view; }
    QQuickItem& item(const char* name) const
    {
        auto* found = _view->findChild<QQuickItem*>(name);
        if (!found)
            found = shownItem(*_view, QString::fromLatin1(name));
        if (!found)
            throw Error(QStringLiteral("The view has no '%1'.").arg(name));
        return *found;
    }
    QQuickItem& row(const char* list, int index) const
    {
        QQuickItem* row = nullptr;
        QMetaObject::invokeMethod(&item(list), "itemAtIndex", Q_RETURN_ARG(QQuickItem*, row), Q_ARG(int, index));
        if (!row)
            throw Error(QStringLiteral("'%1' does not show its item %2.").arg(list).arg(index));
        return *row;
    }
    // Renders a frame, because rows and columns only position new items then.
    void layOut() { _desk.window.grabWindow(); }
    void press(const QQuickItem& pressed)
    {
        _desk.frame(); // rows and columns only position new items when a frame is rendered
        const QPointF centre = pressed.mapToScene(pressed.boundingRect().center());
        _desk.mouseDown(centre);
        _desk.mouseUp(centre);
    }
    void press(const char* name) { press(item(name)); }
    Desk& desk() { return _desk; }

private:
    // Finds an item by its object name. `findChild` does not find items that a Repeater creates, because these only
    // have a visual parent (`parentItem`).
    static QQuickItem* shownItem(const QQuickItem& parent, const QString& name)
    {
        for (auto* const child : parent.childItems()) {
            if (child->objectName() == name)
                return child;
            if (auto* const found = shownItem(*child, name))
                return found;
        }
        return nullptr;
    }

    QQmlEngine _engine;
    Desk _desk;
    std::unique_ptr<QQuickItem> _shown;
    QPointer<QQuickItem> _view;
};
