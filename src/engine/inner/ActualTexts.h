#pragma once

#include <engine/inner/Context.h>

#include <string>
#include <vector>

namespace rudu::inner {

// Collects the replacement texts (/ActualText) on a page. They are needed for Thai, Hindi and Hebrew with vowel points,
// whose characters are reordered or share glyphs, and for ligatures that the font does not map to characters.
class ActualTexts {
public:
    struct Text {
        const fz_stext_char* before = nullptr; // character before the replaced ones; null at the start of the page
        const fz_stext_char* last = nullptr; // last replaced character
        std::u32string characters;
    };

    ActualTexts() = default;
    ~ActualTexts();
    ActualTexts(const ActualTexts&) = delete;
    ActualTexts& operator=(const ActualTexts&) = delete;

    // Collects the /ActualText of all marked content that the processor reads. The processor must add its characters to
    // `page`.
    void connectTo(fz_context* context, pdf_processor& processor, const fz_stext_page& page);
    // Returns the text that replaces this character and the following ones, or null if there is none. Call this for
    // each character of the page, in order.
    const Text* startingWith(const fz_stext_char& character);

private:
    static void begin(fz_context* context, pdf_processor* processor, const char* text);
    static void end(fz_context* context, pdf_processor* processor);
    const fz_stext_char* lastCharacter() const;

    const fz_stext_page* _page = nullptr;
    std::vector<Text> _texts; // in the order of the characters
    std::size_t _remainingBytes = 1'000'000; // limits the memory for malformed files with a long text per character
    std::string _openText; // replaces the characters after `_before`
    const fz_stext_char* _before = nullptr;
    int _depth = 0; // nesting depth within the marked content of `_openText`; 0 outside of it
    std::size_t _next = 0; // index of the next text that `startingWith` returns
    const fz_stext_char* _previous = nullptr; // the last character that was passed to `startingWith`
};

} // namespace rudu::inner
