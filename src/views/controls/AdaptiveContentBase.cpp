#include <framework/NotifyBase.h>
#include <toolkit/ViewHelpers.h>
#include <views/controls/AdaptiveContentBase.h>
#include <views/controls/CommonVisualStates.h>

#include <QDirIterator>
#include <QQmlEngine>
#include <QQmlInfo>

namespace {

// Returns the URL of a view's QML file, or an empty URL if there is none.
QUrl fileOfView(const QString& name)
{
    static const QHash<QString, QUrl> files = [] {
        QHash<QString, QUrl> found;
        QDirIterator qmlFiles(QStringLiteral(":/qt/qml/Quillmark/Views"), {QStringLiteral("*.qml")}, QDir::Files,
            QDirIterator::Subdirectories);
        while (qmlFiles.hasNext()) {
            const QString path = qmlFiles.next();
            found.insert(qmlFiles.fileInfo().completeBaseName(), QUrl("qrc" + path));
        }
        return found;
    }();
    return files.value(name);
}

// Makes the content keep the view model alive.
void keepAlive(QQuickItem* content, QObject* viewModel)
{
    const auto* const object = qobject_cast<NotifyBase*>(viewModel);
    const std::shared_ptr<const QObject> held = object ? object->weak_from_this().lock() : nullptr;
    content->setProperty("_held", QVariant::fromValue(held));
}

bool takesViewModel(const QObject* content)
{
    return content->metaObject()->indexOfProperty("viewModel") >= 0;
}

} // namespace

AdaptiveContentBase::AdaptiveContentBase()
{
    setFlag(ItemIsFocusScope);
}

AdaptiveContentBase::~AdaptiveContentBase()
{
    delete _content;
}

std::unique_ptr<QQmlComponent> AdaptiveContentBase::load(QQmlEngine& engine, const QString& view)
{
    return std::make_unique<QQmlComponent>(&engine, fileOfView(view), QQmlComponent::Asynchronous);
}

QString AdaptiveContentBase::viewNameOf(const QObject* viewModel)
{
    const auto* const type = viewModel->metaObject();
    const int view = type->indexOfClassInfo("View");
    return view < 0 ? QString() : QString::fromLatin1(type->classInfo(view).value());
}

bool AdaptiveContentBase::showView(
    const QString& name, QObject* viewModel, QQmlComponent* fallback, bool isFallbackDataBound)
{
    const QUrl file = fileOfView(name);
    if (file.isEmpty()) {
        apply(fallback, isFallbackDataBound ? viewModel : nullptr);
        return isFallbackDataBound;
    }
    QQmlComponent view(qmlEngine(this), file);
    apply(&view, viewModel);
    return true;
}

void AdaptiveContentBase::apply(QQmlComponent* contentTemplate, QObject* viewModel)
{
    if (!contentTemplate)
        return setContent(nullptr);
    auto* const context = contentTemplate->creationContext();
    QObject* const made = contentTemplate->beginCreate(context ? context : qmlEngine(this)->rootContext());
    auto* const content = qobject_cast<QQuickItem*>(made);
    if (content) {
        // An item that is added to a focus scope keeps its focus only if no other item in the scope has it.
        if (auto* const focused = scopedFocusItem())
            focused->setFocus(false);
        content->setParent(this);
        content->setParentItem(this);
        content->setSize(size());
        if (viewModel && takesViewModel(content)) {
            contentTemplate->setInitialProperties(
                content, {{QStringLiteral("viewModel"), QVariant::fromValue(viewModel)}});
            keepAlive(content, viewModel);
        }
        // Set before the item is complete, so that no transition runs.
        if (viewModel && hasState(content, CommonVisualStates::STATE_Deactivated))
            content->setState(CommonVisualStates::STATE_Deactivated);
    }
    if (made)
        contentTemplate->completeCreate();
    if (contentTemplate->isError())
        qmlWarning(this, contentTemplate->errors());
    if (!content)
        delete made;
    setContent(content);
}

void AdaptiveContentBase::setContentViewModel(QObject* viewModel)
{
    if (!_content || !takesViewModel(_content))
        return;
    _content->setProperty("viewModel", QVariant::fromValue(viewModel));
    keepAlive(_content, viewModel);
}

void AdaptiveContentBase::setContent(QQuickItem* content)
{
    const QPointer<QQuickItem> old = std::exchange(_content, content);
    if (old) {
        disconnect(old, nullptr, this, nullptr);
        old->setVisible(false);
        old->deleteLater(); // not deleted immediately, because one of its own buttons may have caused the change
    }
    if (content) {
        connect(content, &QQuickItem::implicitWidthChanged, this, &AdaptiveContentBase::updateImplicitSize);
        connect(content, &QQuickItem::implicitHeightChanged, this, &AdaptiveContentBase::updateImplicitSize);
    }
    updateImplicitSize();
    Q_EMIT contentChanged();
}

void AdaptiveContentBase::updateImplicitSize()
{
    setImplicitSize(_content ? _content->implicitWidth() : 0, _content ? _content->implicitHeight() : 0);
    if (_content)
        _content->setSize(size());
}

void AdaptiveContentBase::componentComplete()
{
    QQuickItem::componentComplete();
    setIsLoaded(window());
}

void AdaptiveContentBase::itemChange(ItemChange change, const ItemChangeData& data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemSceneChange && isComponentComplete())
        setIsLoaded(data.window);
}

void AdaptiveContentBase::setIsLoaded(bool isLoaded)
{
    if (std::exchange(_isLoaded, isLoaded) == isLoaded)
        return;
    if (isLoaded)
        onActivate();
    else
        onDeactivate();
}

void AdaptiveContentBase::geometryChange(const QRectF& now, const QRectF& before)
{
    QQuickItem::geometryChange(now, before);
    if (_content)
        _content->setSize(now.size());
}
