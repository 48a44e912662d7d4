#pragma once

#include <context/documents/IOpenEditor.h>
#include <framework/Event.h>

#include <chrono>
#include <stop_token>

class ContextDoc;

// Keeps track of text that the user is typing, and that is not in the document yet: in form fields and text boxes on
// the pages, and in separate editors. Such text counts as an unsaved change from the first keystroke on, and is written
// to the document when the user pauses.
class OpenEditors {
public:
    explicit OpenEditors(ContextDoc& document) : _document(document) { }
    ~OpenEditors() { cancelDelayedStore(); }

    void add(std::shared_ptr<IOpenEditor> editor) { _editors.push_back(std::move(editor)); }
    void remove(const IOpenEditor& editor);
    bool isEmpty() const { return _editors.empty(); }

    // Commits all text. Call it before the document is saved, printed or closed, and before its pages change.
    Task<> finish();
    Task<> store(); // same as `finish`, but the user can continue typing
    // Waits until these texts are written. Then resets `isTyping`, unless the user has typed more text meanwhile.
    Task<> awaitStored(std::vector<Task<>> texts);

    void onTyping(); // call it for each keystroke
    bool isTyping() const { return _isTyping; }
    Event<> typingChanged;
    void cancelDelayedStore(); // cancels the `store` that `onTyping` has scheduled

private:
    void endTyping(); // call it when all text is in the document
    static Task<> storeAfter(std::chrono::milliseconds pause, std::weak_ptr<ContextDoc> weak, std::stop_token token);

    ContextDoc& _document;
    std::vector<std::shared_ptr<IOpenEditor>> _editors;
    bool _isTyping = false;
    std::optional<std::chrono::steady_clock::time_point> _firstUnstoredKeystroke;
    std::stop_source _delayedStore; // cancels the `store` that the last keystroke has scheduled
};
