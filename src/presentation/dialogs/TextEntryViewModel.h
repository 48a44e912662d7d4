#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>

// Asks for a text, such as a note, and may offer to delete the existing one.
class TextEntryViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(TextEntryModal, TextEntry)
    PROPERTY(QString, title, setTitle)
    PROPERTY(QString, submitLabel, setSubmitLabel)
    PROPERTY(QString, deleteLabel, setDeleteLabel)
    PROPERTY(QString, cancelLabel, setCancelLabel)
    PROPERTY(bool, canDelete, setCanDelete)
    PROPERTY(QString, replies, setReplies) // replies to the note; may be empty
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged)
    COMMAND(commandSubmit, [this] { submit(); }, false) // enabled while there is a text
    COMMAND(commandDelete, [this] { deleteText(); })

public:
    struct Options {
        QString title = QStringLiteral("Text Entry");
        QString submitLabel = QStringLiteral("Submit");
        QString deleteLabel = QStringLiteral("Delete");
        QString cancelLabel = QStringLiteral("Cancel");
        bool canDelete = false;
    };

    TextEntryViewModel() : TextEntryViewModel(Options()) { }
    explicit TextEntryViewModel(const Options& options);

    const QString& text() const { return _text; }
    void setText(const QString& text);
    bool isDeleted() const { return _isDeleted; } // the user has chosen to delete the text

    Q_SIGNAL void textChanged();

private:
    void deleteText();

    QString _text;
    bool _isDeleted = false;
};
