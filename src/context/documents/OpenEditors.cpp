#include <context/documents/OpenEditors.h>

#include <context/documents/ContextDoc.h>
#include <framework/Delay.h>

using namespace std::chrono_literals;

void OpenEditors::remove(const IOpenEditor& editor)
{
    std::erase_if(_editors, [&](const auto& other) { return other.get() == &editor; });
}

Task<> OpenEditors::finish()
{
    std::vector<Task<>> commits;
    if (auto* const view = _document.view())
        commits.push_back(view->finishOpenEditors());
    for (const auto& editor : std::vector(_editors)) // copied, because editors remove themselves when they are done
        commits.push_back(editor->commit());
    return awaitStored(std::move(commits));
}

Task<> OpenEditors::store()
{
    std::vector<Task<>> texts;
    if (auto* const view = _document.view())
        texts.push_back(view->commitOpenEditors());
    for (const auto& editor : _editors)
        texts.push_back(editor->store());
    return awaitStored(std::move(texts));
}

Task<> OpenEditors::awaitStored(std::vector<Task<>> texts)
{
    const auto document = sharedFrom(&_document);
    _firstUnstoredKeystroke.reset();
    co_await all(std::move(texts));
    if (!_firstUnstoredKeystroke) // the user has not typed more text meanwhile
        endTyping();
}

// Stores the text when the user pauses, but after five seconds at the latest, so that a crash loses little text.
void OpenEditors::onTyping()
{
    const auto now = std::chrono::steady_clock::now();
    if (!_firstUnstoredKeystroke)
        _firstUnstoredKeystroke = now;
    cancelDelayedStore();
    _delayedStore = {};
    const auto remaining = std::chrono::duration_cast<std::chrono::milliseconds>(*_firstUnstoredKeystroke + 5s - now);
    storeAfter(std::clamp(remaining, 0ms, 1500ms), sharedFrom(&_document), _delayedStore.get_token()).forget();
    _isTyping = true;
    typingChanged();
}

void OpenEditors::endTyping()
{
    cancelDelayedStore();
    _firstUnstoredKeystroke.reset();
    _isTyping = false;
    typingChanged();
}

void OpenEditors::cancelDelayedStore()
{
    _delayedStore.request_stop();
}

Task<> OpenEditors::storeAfter(std::chrono::milliseconds pause, std::weak_ptr<ContextDoc> weak, std::stop_token token)
{
    co_await delay(pause, token);
    if (const auto document = weak.lock())
        co_await document->openEditors.store();
}
