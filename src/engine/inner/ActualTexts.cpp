#include <engine/inner/ActualTexts.h>

#include <cstring>
#include <QString>

namespace rudu::inner {

ActualTexts::~ActualTexts()
{
    fz_set_user_context(context(), nullptr);
}

void ActualTexts::connectTo(fz_context* context, pdf_processor& processor, const fz_stext_page& page)
{
    _page = &page;
    fz_set_user_context(context, this);
    processor.op_BMC = [](fz_context* context, pdf_processor* p, const char*) { begin(context, p, ""); };
    processor.op_BDC = [](fz_context* context, pdf_processor* p, const char*, pdf_obj*, pdf_obj* properties) {
        begin(context, p, pdf_dict_get_text_string(context, properties, PDF_NAME(ActualText)));
    };
    processor.op_EMC = end;
}

void ActualTexts::begin(fz_context* context, pdf_processor* processor, const char* text)
{
    auto& self = *static_cast<ActualTexts*>(fz_user_context(context));
    if (self._depth > 0) {
        ++self._depth;
        return;
    }
    constexpr std::size_t maxLength = 2000; // bytes; more than a line of text needs
    const std::size_t size = strnlen(text, maxLength);
    if (size == 0 || size == maxLength || size > self._remainingBytes)
        return;
    processor->op_ET(context, processor); // sends pending text to the device
    self._remainingBytes -= size;
    self._openText.assign(text, size);
    self._before = self.lastCharacter();
    self._depth = 1;
}

void ActualTexts::end(fz_context* context, pdf_processor* processor)
{
    auto& self = *static_cast<ActualTexts*>(fz_user_context(context));
    if (self._depth == 0 || --self._depth > 0)
        return;
    processor->op_ET(context, processor);
    if (const fz_stext_char* const last = self.lastCharacter(); last != self._before)
        self._texts.push_back({self._before, last, QString::fromStdString(self._openText).toStdU32String()});
}

const fz_stext_char* ActualTexts::lastCharacter() const
{
    const fz_stext_block* const block = _page->last_block;
    return block && block->u.t.last_line ? block->u.t.last_line->last_char : nullptr;
}

const ActualTexts::Text* ActualTexts::startingWith(const fz_stext_char& character)
{
    const fz_stext_char* const before = std::exchange(_previous, &character);
    return _next < _texts.size() && _texts[_next].before == before ? &_texts[_next++] : nullptr;
}

} // namespace rudu::inner
