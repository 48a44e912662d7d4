#pragma once

#include <engine/inner/Context.h>

#include <string>
#include <vector>

namespace rudu::inner {

// Collects the text that a file specifies for some characters of a page (/ActualText). It is needed for Thai, Hindi and
// Hebrew with vowel points, whose characters are reordered or share glyphs, and for fonts with unnamed ligatures.
class ActualTexts {
public:
    struct Text {
        const fz_stext_char* before = nullptr; // last character before those with this text; may be null
        const fz_stext_char* last = nullptr; // last character with this text
        std::u32string characters;
    };

    ActualTexts() = default;
    ~ActualTexts();
    ActualTexts(const ActualTexts&) = delete;
    ActualTexts& operator=(const ActualTexts&) = delete;

    // Receives marked content from the processor, which adds its text to this page.
    void connectTo(fz_context* context, pdf_processor& processor, const fz_stext_page& page);
    // Call this for each character of the page in order. Returns null if no such text begins there.
    const Text* startingWith(const fz_stext_char& character);

private:
    static void begin(fz_context* context, pdf_processor* processor, const char* text);
    static void end(fz_context* context, pdf_processor* processor);
    const fz_stext_char* lastCharacter() const;

    const fz_stext_page* _page = nullptr;
    std::vector<Text> _texts; // in the order of the characters
    std::size_t _remainingBytes = 1'000'000; // limits the memory for malformed files with a long text per character
    std::string _openText; // text for the characters after `_before`
    const fz_stext_char* _before = nullptr;
    int _depth = 0; // nesting depth of marked content, including the open one
    std::size_t _next = 0; // index of the next text that `startingWith` returns
    const fz_stext_char* _previous = nullptr; // the last character that was passed to `startingWith`
};

} // namespace rudu::inner
