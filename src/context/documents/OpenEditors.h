#pragma once

#include <context/documents/IOpenEditor.h>
#include <framework/Event.h>

#include <chrono>
#include <stop_token>

class ContextDoc;

// What somebody is typing into a document, and that is not in it yet: in fields of its view, and in boxes and sheets of
// their own. It counts as an unsaved change with the first key, and goes into the document when he pauses.
class OpenEditors {
public:
    explicit OpenEditors(ContextDoc& document) : _document(document) { }
    ~OpenEditors() { stop(); }

    void keep(std::shared_ptr<IOpenEditor> editor) { _editors.push_back(std::move(editor)); }
    void drop(const IOpenEditor& editor);
    bool isEmpty() const { return _editors.empty(); }

    // Before the document is written, printed or closed, or its pages change: a half-typed text belongs to it as well.
    Task<> finish();
    Task<> store(); // the same, but the user types on
    // Waits for texts that are being written: of an editor that somebody leaves, or of all. What he types into another
    // one meanwhile gets a pause of its own.
    Task<> end(std::vector<Task<>> texts);

    void noteTyping(); // with each key
    bool isTyping() const { return _isTyping; }
    Event<> typingChanged;
    void stop(); // the document closes: nothing more is stored

private:
    void endTyping(); // the document has it
    static Task<> storeAfter(std::chrono::milliseconds pause, std::weak_ptr<ContextDoc> weak, std::stop_token token);

    ContextDoc& _document;
    std::vector<std::shared_ptr<IOpenEditor>> _editors;
    bool _isTyping = false;
    std::optional<std::chrono::steady_clock::time_point> _typedSince; // the first key that is not stored yet
    std::stop_source _pause; // that the newest key has begun
};
