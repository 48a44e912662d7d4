#include <viewer/forms/DocumentFormField.h>

#include <context/documents/ContextDoc.h>
#include <drawing/Conversions.h>
#include <framework/Texts.h>
#include <limits>
#include <QTextCursor>

namespace {

constexpr int unlimited = std::numeric_limits<int>::max(); // the default limit of Qt would truncate longer texts

int toQt(CharacterAlignment alignment)
{
    switch (alignment) {
    case CharacterAlignment::Right:
        return Qt::AlignRight;
    case CharacterAlignment::Center:
        return Qt::AlignHCenter;
    case CharacterAlignment::Justify:
        return Qt::AlignJustify;
    case CharacterAlignment::Left:
        break;
    }
    return Qt::AlignLeft;
}

} // namespace

std::shared_ptr<DocumentFormField> DocumentFormField::create(
    std::shared_ptr<ContextDoc> document, std::shared_ptr<IPdfWidget> widget)
{
    const auto make = [&](Kind kind) { return makeShared<DocumentFormField>(document, widget, kind); };
    if (const auto box = std::dynamic_pointer_cast<IPdfWidgetTextBox>(widget)) {
        const auto field = make(box->isPassword() ? Password : box->isMultline() ? Lines : Line);
        field->alignment = toQt(box->textAlignment());
        field->fieldMaxLength = static_cast<int>(std::min<quint32>(box->maxLength(), unlimited));
        field->cells = field->kind == Line && box->isComb() ? field->fieldMaxLength : 0;
        field->isSpellChecked = box->isSpellChecked();
        field->fontSize = box->fontSize();
        field->characterSpacing = box->characterSpacing();
        return field;
    }
    if (const auto box = std::dynamic_pointer_cast<IPdfWidgetComboBox>(widget)) {
        const auto field = make(box->isList() ? List : ComboBox);
        for (const QString& option : box->options())
            field->options << option;
        field->isEditable = box->isEditable();
        field->fontSize = box->fontSize();
        return field;
    }
    if (std::dynamic_pointer_cast<IPdfWidgetCheckBox>(widget))
        return make(CheckBox);
    if (std::dynamic_pointer_cast<IPdfWidgetSignature>(widget))
        return make(Signature);
    if (const auto button = std::dynamic_pointer_cast<IPdfWidgetRadioButton>(widget)) {
        const auto field = make(RadioButton);
        field->optionName = button->optionName();
        return field;
    }
    return nullptr;
}

DocumentFormField::DocumentFormField(
    std::shared_ptr<ContextDoc> document, std::shared_ptr<IPdfWidget> widget, Kind kind)
    : kind(kind), name(widget->description().isEmpty() ? widget->name() : widget->description()),
      isReadonly(widget->isReadonly()), background(::toQt(widget->background())),
      foreground(::toQt(widget->foreground())), strokeThickness(widget->strokeThickness()),
      _document(std::move(document)), _widget(std::move(widget))
{
    // `modified` is emitted on the thread that changes the document, so `onModified` has to be posted to the UI thread.
    _modified = _widget->modified.subscribe([self = QPointer(this)](const auto&) {
        postToUi([self] {
            if (self)
                self->onModified();
        });
    });
}

// Shows the new value from the document. While this field is writing, keeps the typed text, because the user may have
// typed more since.
void DocumentFormField::onModified()
{
    if (!_writing || _writing->isDone())
        _pendingText.reset();
    Q_EMIT maxLengthChanged(); // emitted first, otherwise the control could truncate longer text that undo has restored
    Q_EMIT valueChanged();
}

QString DocumentFormField::storedText() const
{
    const auto* const box = dynamic_cast<const IPdfWidgetTextBox*>(_widget.get());
    return box ? normalizedForTextField(box->text()) : selected().value(0);
}

QString DocumentFormField::text() const
{
    return _pendingText ? *_pendingText : storedText();
}

QStringList DocumentFormField::selected() const
{
    const auto* const box = dynamic_cast<const IPdfWidgetComboBox*>(_widget.get());
    const auto selected = _pendingSelection ? *_pendingSelection : box ? box->selected() : std::vector<QString>();
    return {selected.begin(), selected.end()};
}

bool DocumentFormField::isOn() const
{
    if (kind == Signature)
        return _isSigned;
    if (const auto* const box = dynamic_cast<const IPdfWidgetCheckBox*>(_widget.get()))
        return box->isChecked();
    const auto* const button = dynamic_cast<const IPdfWidgetRadioButton*>(_widget.get());
    return button && button->isSelected();
}

int DocumentFormField::current() const
{
    const auto* const box = dynamic_cast<const IPdfWidgetComboBox*>(_widget.get());
    return box && box->isMultiSelect() ? _current : static_cast<int>(options.indexOf(text()));
}

int DocumentFormField::maxLength() const
{
    return fieldMaxLength == 0 ? unlimited : std::max(fieldMaxLength, static_cast<int>(storedText().size()));
}

void DocumentFormField::setIsOpen(bool isOpen)
{
    if (isOpen != std::exchange(_isOpen, isOpen))
        Q_EMIT isOpenChanged();
}

void DocumentFormField::setIsSigned(bool isSigned)
{
    if (isSigned != std::exchange(_isSigned, isSigned))
        Q_EMIT valueChanged();
}

void DocumentFormField::type(const QString& text)
{
    const QString before = this->text();
    if (text == before) // the control also reports the text that it was initialized with
        return;
    if (!canRedo) // still false during the first undo in the control
        _undoneText = before;
    keepReplacedText();
    _isReplaced = text.size() < before.size() / 2;
    _pendingText = text;
    // Pasted text may have several lines. Other PDF viewers ignore the line breaks, which would join words.
    if (kind != Lines && !options.contains(text))
        _pendingText = normalizedForTextField(text).replace(u'\n', u' ');
    _document->openEditors.onTyping();
    if (_pendingText != text)
        Q_EMIT valueChanged();
}

// Starts a new undo step if the last edit has removed most of the text, because that may be an accident. Called before
// the next edit or write, because `canRedo` is only updated after `type` has returned.
void DocumentFormField::keepReplacedText()
{
    if (std::exchange(_isReplaced, false) && !canRedo)
        _step = 0;
}

void DocumentFormField::remove(QQuickTextDocument* document, int start, int end) const
{
    QTextCursor range(document->textDocument());
    range.joinPreviousEditBlock();
    range.setPosition(start);
    range.setPosition(end, QTextCursor::KeepAnchor);
    range.removeSelectedText();
    range.endEditBlock();
}

// If a write is in progress, waits for it before writing what was typed since.
Task<> DocumentFormField::commit()
{
    const auto self = sharedFrom(this);
    while (_pendingText) {
        if (!_writing || _writing->isDone())
            _writing = write();
        const Task<> writing = *_writing;
        co_await writing;
    }
    if (const auto change = _change)
        co_await *change;
}

Task<bool> DocumentFormField::commitAndLeave()
{
    const auto self = sharedFrom(this);
    const bool isTyped = _pendingText.has_value();
    const Task<> text = commit();
    // A field without new input must not end the typing state of the document, because the text of another field may
    // not be written yet.
    const Task<> ending = isTyped ? _document->openEditors.awaitStored({text}) : text;
    const bool isWritten = co_await withoutFailure(ending); // the user has already been notified of a failure
    if (isWritten)
        _step = 0;
    co_return isWritten;
}

Task<bool> DocumentFormField::withoutFailure(Task<> commit)
{
    try {
        co_await commit;
        co_return true;
    } catch (const std::exception&) {
        co_return false;
    }
}

Task<> DocumentFormField::write()
{
    const auto self = sharedFrom(this);
    const auto box = std::dynamic_pointer_cast<IPdfWidgetTextBox>(_widget);
    const auto comboBox = std::dynamic_pointer_cast<IPdfWidgetComboBox>(_widget);
    const QString typed = *_pendingText;
    // Combo boxes complete the text again after an undo, so their `_undoneText` may be incomplete.
    const QString undone = canRedo && box ? _undoneText : typed;
    const auto update = [&](const QString& text) {
        return box ? _document->updateTextBox(box, text) : _document->updateComboBox(comboBox, {text});
    };
    keepReplacedText();
    try {
        if (!isReadonly && !isGone() && (undone != typed || typed != storedText())) {
            co_await _document->retract(std::exchange(_step, 0));
            if (typed != storedText()) {
                co_await update(typed);
                _step = _document->newestStep();
            }
            if (undone != typed) { // adds a redo step, because the control loses its history with the focus
                co_await update(undone);
                const bool isUndone = co_await _document->retract(_document->newestStep(), /*canRedo=*/true);
                if (!isUndone) // another edit has followed
                    co_await update(typed);
            }
        }
    } catch (const std::exception&) {
        if (!isGone()) {
            failed(QStringLiteral("Your text could not be entered in the form."));
            throw;
        }
    }
    if (_pendingText == typed)
        _pendingText.reset();
}

void DocumentFormField::choose(const QString& option)
{
    const auto box = std::dynamic_pointer_cast<IPdfWidgetComboBox>(_widget);
    if (!box || !options.contains(option))
        return;
    if (!box->isMultiSelect())
        return select({option});
    _current = static_cast<int>(options.indexOf(option));
    const QStringList chosen = selected();
    std::vector<QString> newSelection; // in the order of the options
    for (const QString& other : options)
        if (chosen.contains(other) != (other == option))
            newSelection.push_back(other);
    select(std::move(newSelection));
}

void DocumentFormField::moveTo(int option)
{
    const auto box = std::dynamic_pointer_cast<IPdfWidgetComboBox>(_widget);
    if (!box || option < 0 || option >= options.size())
        return;
    if (!box->isMultiSelect())
        return choose(options[option]);
    _current = option;
    Q_EMIT valueChanged();
}

void DocumentFormField::select(std::vector<QString> options)
{
    const auto box = std::dynamic_pointer_cast<IPdfWidgetComboBox>(_widget);
    if (!box || isReadonly || QStringList(options.begin(), options.end()) == selected())
        return;
    _pendingSelection = options;
    _change = change(_document->updateComboBox(box, std::move(options)));
    Q_EMIT valueChanged();
}

void DocumentFormField::press()
{
    _pressStep = 0;
    if (isReadonly)
        return;
    if (kind == CheckBox || kind == RadioButton)
        setOn(kind == RadioButton || !isOn());
    else if (kind == ComboBox)
        Q_EMIT opened();
    else if (kind == Signature)
        signing();
}

Task<> DocumentFormField::retractPress()
{
    const auto self = sharedFrom(this);
    Q_EMIT closed();
    if (const auto change = _change)
        co_await *change;
    co_await _document->retract(std::exchange(_pressStep, 0));
}

// Can switch a radio button on, but not off. The document switches off the other buttons of its group.
void DocumentFormField::setOn(bool isOn)
{
    if (isOn == this->isOn())
        return;
    if (const auto box = std::dynamic_pointer_cast<IPdfWidgetCheckBox>(_widget))
        _change = change(_document->updateCheckBox(box, isOn));
    else if (const auto button = std::dynamic_pointer_cast<IPdfWidgetRadioButton>(_widget); button && isOn)
        _change = change(_document->updateRadioButton(button, true));
}

Task<> DocumentFormField::change(Task<> edit)
{
    const auto self = sharedFrom(this);
    ++_changeCount;
    try {
        co_await edit;
        _pressStep = _document->newestStep();
    } catch (const std::exception&) {
        if (!isGone())
            failed(QStringLiteral("The form could not be changed."));
    }
    if (--_changeCount == 0)
        _pendingSelection.reset();
    Q_EMIT valueChanged(); // also after a failure, so that the control shows the value in the document again
}
