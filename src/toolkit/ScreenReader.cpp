#include <toolkit/ScreenReader.h>
#include <toolkit/ViewHelpers.h>

#include <QGuiApplication>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>
#include <QQuickWindow>
#include <QTextCursor>
#include <QTextDocument>
#include <QtGui/private/qguiapplication_p.h>
#include <QtQuick/private/qaccessiblequickitem_p.h>

namespace {

constexpr auto controls = {QAccessible::Button, QAccessible::CheckBox, QAccessible::ComboBox, QAccessible::EditableText,
    QAccessible::ListItem, QAccessible::PageTab, QAccessible::RadioButton, QAccessible::Slider, QAccessible::SpinBox};

// Closes open menus as a click outside of them would do, because they may still refer to an earlier selection. A menu
// stays open if it contains the pressed item, or has opened another pop-up that contains it.
void closeOtherMenus(const QQuickItem& pressed)
{
    const auto* const layer = tryFindChild(pressed.window()->contentItem(), "QQuickOverlay");
    const auto menus = layer ? layer->childItems() : QList<QQuickItem*>();
    QList<QPointer<QQuickItem>> otherMenus(menus.begin(), menus.end());
    for (const QQuickItem* ancestor = &pressed; ancestor;) {
        const bool isMenu = otherMenus.removeAll(ancestor) > 0;
        ancestor = isMenu ? ancestor->parent()->property("parent").value<QQuickItem*>() : ancestor->parentItem();
    }
    for (const auto& menu : otherMenus)
        if (menu && menu->isVisible())
            QMetaObject::invokeMethod(menu->parent(), "close");
}

class AccessibleItem : public QAccessibleQuickItem {
public:
    using QAccessibleQuickItem::QAccessibleQuickItem;

    QAccessible::State state() const override
    {
        QAccessible::State state = QAccessibleQuickItem::state();
        state.disabled = !item()->isEnabled();
        return state;
    }

    QString text(QAccessible::Text kind) const override
    {
        if (state().passwordEdit && kind != QAccessible::Description)
            return item()->property(kind == QAccessible::Name ? "name" : "displayText").toString();
        const QString text = QAccessibleQuickItem::text(kind);
        return text.isEmpty() && kind == QAccessible::Description && isControl() ? words() : text;
    }
    // Returns a part of the typed text. For a password, that is a part of the displayed dots.
    QString text(int start, int end) const override
    {
        return state().passwordEdit ? text(QAccessible::Value).mid(start, end - start)
                                    : QAccessibleQuickItem::text(start, end);
    }
    // Looks for words and sentences in a copy of the text, because Qt 6.4 hangs when it looks for them at the end of a
    // line.
    QString textAtOffset(int offset, QAccessible::TextBoundaryType kind, int* start, int* end) const override
    {
        if (textDocument() || (kind != QAccessible::WordBoundary && kind != QAccessible::SentenceBoundary))
            return QAccessibleQuickItem::textAtOffset(offset, kind, start, end);
        const int length = characterCount();
        QTextDocument line(text(0, length));
        QTextCursor place(&line);
        place.setPosition(offset < 0 ? length : qMin(offset, length));
        std::tie(*start, *end) = QAccessible::qAccessibleTextBoundaryHelper(place, kind);
        return text(*start, *end);
    }
    // Reports the whole text as a single run of attributes, because Orca only reads the part for which it gets
    // attributes.
    QString attributes(int /*offset*/, int* start, int* end) const override
    {
        *start = 0;
        *end = characterCount();
        return {};
    }

    QRect characterRect(int offset) const override // magnifiers use this to follow the caret
    {
        const QVariant caret = item()->property("cursorRectangle");
        if (!caret.isValid() || !item()->window())
            return QAccessibleQuickItem::characterRect(offset);
        const auto characterRectAt = [this](int position) {
            QRectF place;
            QMetaObject::invokeMethod(item(), "positionToRectangle", Q_RETURN_ARG(QRectF, place), Q_ARG(int, position));
            return place;
        };
        // In Qt 6.4, `positionToRectangle` ignores the padding of a text field, while `cursorRectangle` includes it.
        const QPointF padding = caret.toRectF().topLeft() - characterRectAt(cursorPosition()).topLeft();
        const QPoint corner = item()->window()->mapToGlobal(QPoint());
        return item()->mapRectToScene(characterRectAt(offset).translated(padding)).toAlignedRect().translated(corner);
    }

    // The actions have the same effect as clicks. Without this, Qt would not press buttons, and would only change the
    // displayed check mark or number without notifying the program.
    QStringList actionNames() const override
    {
        QStringList names = QAccessibleQuickItem::actionNames();
        if (isPressable() && !names.contains(pressAction()))
            names.prepend(pressAction());
        return names;
    }
    void doAction(const QString& name) override
    {
        if (!isReachable())
            return;
        if (!isPressable() || (name != pressAction() && name != toggleAction()))
            return QAccessibleQuickItem::doAction(name);
        const QPointer control(item()); // may be destroyed by the action
        closeOtherMenus(*control);
        if (control && control->property("focusPolicy").toInt() & Qt::ClickFocus)
            control->forceActiveFocus(Qt::MouseFocusReason); // some fields apply their text when they lose the focus
        if (auto* const choices = control ? control->property("popup").value<QObject*>() : nullptr) {
            QMetaObject::invokeMethod(choices, "open");
            return;
        }
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent space(type, Qt::Key_Space, Qt::NoModifier);
            if (control)
                QCoreApplication::sendEvent(control, &space);
        }
    }
    void setCurrentValue(const QVariant& value) override
    {
        if (!isReachable())
            return;
        if (role() == QAccessible::SpinBox) {
            const int number = qBound(minimumValue().toInt(), value.toInt(), maximumValue().toInt());
            QMetaObject::invokeMethod(item(), "valueModified", Q_ARG(int, number));
            return;
        }
        QAccessibleQuickItem::setCurrentValue(value);
        if (role() == QAccessible::Slider)
            QMetaObject::invokeMethod(item(), "moved");
    }
    QVariant minimumValue() const override { return item()->property("from"); }
    QVariant maximumValue() const override { return item()->property("to"); }

    // Reports the window as the parent of a notification. Otherwise Orca would read the whole dialog again before the
    // notification.
    QAccessibleInterface* parent() const override
    {
        return role() == QAccessible::Notification && window() ? QAccessible::queryAccessibleInterface(window())
                                                               : QAccessibleQuickItem::parent();
    }
    int childCount() const override { return int(parts().size()); }
    QAccessibleInterface* child(int index) const override
    {
        return QAccessible::queryAccessibleInterface(parts().value(index));
    }
    int indexOfChild(const QAccessibleInterface* child) const override { return int(parts().indexOf(child->object())); }
    QAccessibleInterface* childAt(int x, int y) const override
    {
        auto* const child = QAccessibleQuickItem::childAt(x, y);
        return child && isControl() && child->role() == QAccessible::StaticText ? nullptr : child;
    }

private:
    static bool is(QQuickItem* item, QAccessible::Role role)
    {
        const auto* const accessible = QAccessible::queryAccessibleInterface(item);
        return accessible && accessible->role() == role;
    }
    static bool isText(QQuickItem* item) { return is(item, QAccessible::StaticText); }
    // Whether the item is visible, enabled, and not blocked by a dialog of the program or of the desktop.
    bool isReachable() const
    {
        return item()->isEnabled() && item()->isVisible() && item()->window() && !QGuiApplication::modalWindow();
    }
    bool isPressable() const { return item()->inherits("QQuickAbstractButton") || item()->inherits("QQuickComboBox"); }
    bool isControl() const { return std::ranges::find(controls, role()) != controls.end(); }

    QList<QQuickItem*> parts() const
    {
        QList<QQuickItem*> parts = childItems();
        if (isControl())
            parts.removeIf([](QQuickItem* part) { return isText(part) || is(part, QAccessible::Notification); });
        return parts;
    }

    // Returns the texts in the control that are not part of its name, from left to right.
    QString words() const
    {
        QList<QQuickItem*> texts = childItems();
        texts.removeIf([&](QQuickItem* part) {
            return !isText(part) || !part->isVisible() || part->property("text") == item()->property("text");
        });
        std::ranges::sort(texts, {}, [](QQuickItem* text) {
            const QPointF place = text->mapToScene({});
            return std::pair(place.x(), place.y());
        });
        const QString name = QAccessibleQuickItem::text(QAccessible::Name);
        QStringList words;
        for (auto* const text : texts)
            words << QAccessible::queryAccessibleInterface(text)->text(QAccessible::Name);
        words.removeIf([&](const QString& word) { return name.contains(word); });
        const bool isOneOfMany = role() == QAccessible::ListItem || role() == QAccessible::PageTab;
        if (isOneOfMany && item()->property("checked").toBool())
            words.prepend(QStringLiteral("selected")); // screen readers do not mention this state
        return words.join(QStringLiteral(", "));
    }
};

QAccessibleInterface* createInterface(const QString& className, QObject* object)
{
    if (className != u"QQuickItem")
        return nullptr;
    auto accessible = std::make_unique<AccessibleItem>(static_cast<QQuickItem*>(object));
    return accessible->isAccessible() ? accessible.release() : nullptr;
}

QPointer<QObject> lastFocusObject; // object of the last focus event that was sent to screen readers

// Sends a focus event to screen readers if Qt has not sent one. Qt sends none for items that get the focus while they
// are created, such as the default button of a new dialog, nor for items whose accessible role is set on a child, such
// as a tool in the radial menu. A second event must not be sent, because Orca would ignore the first one, and read no
// name if the caret has moved in between.
void notifyFocus(QObject* focus)
{
    const auto notifyIfMissing = [focus] {
        const QObjectList parts = QObjectList{focus} + focus->children();
        const auto accessible = std::ranges::find_if(parts, [](QObject* part) {
            const auto* const accessible = QAccessible::queryAccessibleInterface(part);
            return accessible && accessible->state().focused;
        });
        if (accessible == parts.end() || *accessible == lastFocusObject || focus != QGuiApplication::focusObject())
            return;
        QAccessibleEvent event(*accessible, QAccessible::Focus);
        QAccessible::updateAccessibility(&event);
    };
    if (focus && QAccessible::isActive())
        QMetaObject::invokeMethod(focus, notifyIfMissing, Qt::QueuedConnection);
}

bool shouldNotify(const QAccessibleEvent& event)
{
    const auto* const object = event.object();
    switch (event.type()) {
    case QAccessible::ObjectShow: {
        // Qt also sends this event for hidden items that are being destroyed, because they lose their hidden parent
        // first. These are not in a window any more.
        const auto* const item = qobject_cast<const QQuickItem*>(object);
        return !item || item->window();
    }
    case QAccessible::TextCaretMoved:
        // The caret already moves while a field is created. Orca would take that for a focus change, and not read the
        // name when the field really gets the focus.
        return object == lastFocusObject;
    case QAccessible::TextInserted:
    case QAccessible::TextRemoved:
    case QAccessible::TextUpdated:
        return !object || object->property("echoMode").toInt() == 0; // Qt would send passwords as plain text
    default:
        return true;
    }
}

void forwardEvent(QAccessibleEvent* event)
{
    const auto* const desktop = QGuiApplicationPrivate::platformIntegration();
    if (event->type() == QAccessible::Focus)
        lastFocusObject = event->object();
    if (desktop && shouldNotify(*event))
        desktop->accessibility()->notifyAccessibilityUpdate(event);
}

} // namespace

void installAccessibility()
{
    QAccessible::installUpdateHandler(forwardEvent);
    QAccessible::installFactory(createInterface);
    QObject::connect(qGuiApp, &QGuiApplication::focusObjectChanged, qGuiApp, notifyFocus);
}
