#pragma once

#include <framework/ViewModelBase.h>
#include <support/Look.h>
#include <support/ProgramFixture.h>

// Shows views in a real window. Whatever markup complains about, such as a name that no view model has, fails the test.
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

    // The view model's own view, or another one of its views, in a region as large as the window: so it is active.
    void show(ViewModelBase& viewModel, const QString& view = {})
    {
        show("ViewRegion { }",
            {{QStringLiteral("viewModel"), QVariant::fromValue(&viewModel)}, {QStringLiteral("view"), view}});
        await(viewModel.activate());
        _view = _shown->property("content").value<QQuickItem*>();
        ASSERT_TRUE(_view) << viewModel.metaObject()->className() << " has no view.";
        _desk.frame();
    }
    // A piece of markup that uses the program's own controls and types.
    void show(const QByteArray& markup, const QVariantMap& properties)
    {
        QQmlComponent component(&_engine);
        component.setData("import QtQuick\nimport Quillmark.Presentation\nimport Quillmark.Views\n" + markup, {});
        _shown.reset(qobject_cast<QQuickItem*>(component.createWithInitialProperties(properties)));
        ASSERT_TRUE(_shown) << component.errorString().toStdString();
        _view = _shown.get();
        _shown->setParentItem(_desk.window.contentItem());
        _shown->setSize(_desk.window.size());
        _desk.frame(); // lists make their items
    }
    void hide() { _shown.reset(); }
    void resize(int width, int height)
    {
        _desk.window.resize(width, height);
        if (_shown)
            _shown->setSize({double(width), double(height)});
    }

    // Writes a light and a dark picture of the view, as it looks now. Every view needs them: show it at its best.
    void takePictures() { takePictures(*_view); }
    // The same of a view that stands in another one.
    void takePictures(const QQuickItem& view)
    {
        const QByteArray type = view.metaObject()->className(); // with a number behind the file's name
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
    // What a list shows of its item at that place.
    QQuickItem& row(const char* list, int index) const
    {
        QQuickItem* row = nullptr;
        QMetaObject::invokeMethod(&item(list), "itemAtIndex", Q_RETURN_ARG(QQuickItem*, row), Q_ARG(int, index));
        if (!row)
            throw Error(QStringLiteral("'%1' does not show its item %2.").arg(list).arg(index));
        return *row;
    }
    // Positioners place what is new with the next picture.
    void layOut() { _desk.window.grabWindow(); }
    void press(const QQuickItem& pressed)
    {
        _desk.frame(); // rows and columns place their items with the next one
        const QPointF centre = pressed.mapToScene(pressed.boundingRect().center());
        _desk.mouseDown(centre);
        _desk.mouseUp(centre);
    }
    void press(const char* name) { press(item(name)); }
    Desk& desk() { return _desk; }

private:
    // What a repeater makes has no parent but on the screen.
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
