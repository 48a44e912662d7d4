#include <toolkit/Form.h>

#include <QKeyEvent>
#include <QQuickWindow>

using namespace std::chrono_literals;

namespace {

// Appends the buttons of the form in pre-order.
void findButtons(const QQuickItem* item, const Form* form, std::vector<FormButton*>& buttons)
{
    for (auto* const button : item->findChildren<FormButton*>(Qt::FindDirectChildrenOnly))
        if (button->form() == form)
            buttons.push_back(button);
    for (const QQuickItem* child : item->childItems())
        findButtons(child, form, buttons);
}

std::vector<FormButton*> buttonsOf(const Form* form)
{
    std::vector<FormButton*> buttons;
    findButtons(static_cast<QQuickItem*>(form->parent()), form, buttons);
    return buttons;
}

QQuickItem* submitButton(const Form* form)
{
    QQuickItem* last = nullptr;
    for (const FormButton* button : buttonsOf(form))
        if (qobject_cast<const FormSubmit*>(button))
            last = button->element();
    return last;
}

void press(QQuickItem* button)
{
    if (button->isEnabled() && button->isVisible())
        QMetaObject::invokeMethod(button, "clicked");
}

bool isTypedInto(const QQuickItem* item)
{
    return item && (item->inherits("QQuickTextInput") || item->inherits("QQuickTextEdit"));
}

} // namespace

void Form::componentComplete()
{
    if (!panel())
        return;
    panel()->installEventFilter(this);
    connect(panel(), &QQuickItem::windowChanged, this, &Form::onWindowChanged);
    onWindowChanged(panel()->window());
}

void Form::onWindowChanged(QQuickWindow* window)
{
    if (_window) {
        _window->removeEventFilter(this);
        disconnect(_window, nullptr, this, nullptr);
    }
    _window = window;
    if (window)
        connect(window, &QQuickWindow::activeFocusItemChanged, this, &Form::onFocusChanged);
    onFocusChanged();
}

void Form::onFocusChanged()
{
    auto* const focused = _window ? _window->activeFocusItem() : nullptr;
    const bool isInForm = focused && panel()->isAncestorOf(focused);
    _field = isInForm && isTypedInto(focused) ? focused : nullptr;
    if (_comboBox)
        _comboBox->removeEventFilter(this);
    _comboBox = isInForm && focused->inherits("QQuickComboBox") ? focused : nullptr;
    if (_comboBox)
        _comboBox->installEventFilter(this);
    if (!_window)
        return;
    _window->removeEventFilter(this);
    if (_field)
        _window->installEventFilter(this);
}

bool Form::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::KeyPress: {
        const auto* const key = static_cast<QKeyEvent*>(event);
        const bool isClosedComboBox = watched == _comboBox && !_comboBox->property("down").toBool();
        if ((watched != panel() && !isClosedComboBox) || !handleKey(key->key(), key->isAutoRepeat()))
            return false;
        event->accept();
        return true;
    }
    case QEvent::MouseButtonPress:
    case QEvent::TabletPress:
        if (watched == _window)
            leaveFieldLater(static_cast<QPointerEvent*>(event)->point(0).scenePosition());
        return false;
    case QEvent::TouchEnd: // not TouchBegin, because the touch may be a resting palm
        if (watched == _window)
            leaveFieldLater(static_cast<QPointerEvent*>(event)->point(0).scenePressPosition());
        return false;
    default:
        return false;
    }
}

bool Form::handleKey(int key, bool isHeld)
{
    const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
    bool isHandled = isEnter;
    if (isEnter && !isHeld) {
        auto* const focused = _window ? _window->activeFocusItem() : nullptr;
        const bool isButton = focused && focused->inherits("QQuickAbstractButton");
        if (isButton && !focused->property("checkable").toBool())
            press(focused);
        else if (auto* const submit = submitButton(this))
            focusAndPress(submit);
    }
    for (const QPointer<FormButton> button : buttonsOf(this)) {
        const bool isSame = button && (button->key == key || (isEnter && button->key == Qt::Key_Return));
        if (!isSame || qobject_cast<FormSubmit*>(button))
            continue;
        isHandled = true;
        if (!isHeld)
            focusAndPress(button->element());
    }
    return isHandled;
}

// Applies the typed text, then focuses and presses the button. If the button is disabled, the focus stays in the text
// field.
void Form::focusAndPress(QQuickItem* button)
{
    const QPointer<QQuickItem> guardedButton(button);
    commitField();
    if (!guardedButton || !button->isEnabled())
        return;
    button->forceActiveFocus(Qt::OtherFocusReason); // may disable or delete the button
    if (guardedButton)
        press(button);
}

void Form::commitField()
{
    if (_field && _field->metaObject()->indexOfMethod("write()") >= 0)
        QMetaObject::invokeMethod(_field, "write");
}

void Form::submit()
{
    commitField();
    if (auto* const button = submitButton(this))
        press(button);
}

// Moves the focus from the text field to the submit button, unless the press has already moved it. The field keeps the
// focus if that button is disabled, for example because nothing has been typed yet.
void Form::leaveFieldLater(const QPointF& press)
{
    if (panel()->contains(panel()->mapFromScene(press)))
        return;
    QTimer::singleShot(10ms, this, [this, field = _field] {
        auto* const button = submitButton(this);
        if (button && button->isEnabled() && field && field->hasActiveFocus())
            button->forceActiveFocus(Qt::OtherFocusReason);
    });
}

Form* FormElement::form() const
{
    for (auto* item = element() ? element()->parentItem() : nullptr; item; item = item->parentItem())
        if (auto* const found = item->findChild<Form*>(QString(), Qt::FindDirectChildrenOnly))
            return found;
    return nullptr;
}

void FormElement::submitForm()
{
    if (auto* const found = form())
        found->submit();
}

void FormText::componentComplete()
{
    _pause.setSingleShot(true);
    connect(&_pause, &QTimer::timeout, this, &FormText::submitForm);
    connect(element(), SIGNAL(textEdited()), this, SLOT(wait()));
}

void FormText::wait()
{
    if (submitDelay > 0)
        _pause.start(submitDelay);
}

void FormToggle::componentComplete()
{
    connect(element(), SIGNAL(edited(bool)), this, SLOT(change()));
}

void FormToggle::change()
{
    if (submitOnChange)
        submitForm();
}
