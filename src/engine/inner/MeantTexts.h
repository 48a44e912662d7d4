#pragma once

#include <engine/inner/Context.h>

#include <string>
#include <vector>

namespace rudu::inner {

// What letters of a page stand for, where the file says so (`ActualText`): in Thai, Hindi and pointed Hebrew they
// change places and share shapes, and other fonts have ligatures without a name.
class MeantTexts {
public:
    struct Text {
        const fz_stext_char* before = nullptr; // the last letter that does not stand for it yet, if there is any
        const fz_stext_char* last = nullptr; // that does
        std::u32string letters;
    };

    MeantTexts() = default;
    ~MeantTexts();
    MeantTexts(const MeantTexts&) = delete;
    MeantTexts& operator=(const MeantTexts&) = delete;

    // Whatever the processor reads then comes into this page.
    void listenTo(fz_context* context, pdf_processor& processor, const fz_stext_page& page);
    // Asked for each letter of the page in turn. Null where no such text begins.
    const Text* startingWith(const fz_stext_char& letter);

private:
    static void begin(fz_context* context, pdf_processor* processor, const char* text);
    static void end(fz_context* context, pdf_processor* processor);
    const fz_stext_char* lastLetter() const;

    const fz_stext_page* _page = nullptr;
    std::vector<Text> _texts; // as the letters come
    std::size_t _room = 1'000'000; // bytes: a small file may say a long text of each of its letters
    std::string _open; // what the letters behind `_before` stand for
    const fz_stext_char* _before = nullptr;
    int _depth = 0; // of the marks in the open one, and itself
    std::size_t _next = 0; // of the texts to be asked for
    const fz_stext_char* _asked = nullptr; // the last letter that somebody asked for
};

} // namespace rudu::inner
