#include <engine/inner/ContentWriting.h>

#include <string_view>

namespace rudu::inner {

namespace {

// Returns the dictionary under this key if it is a direct object, which no other object can refer to. Otherwise,
// replaces it with a new dictionary that has the entries of `model`.
Obj unsharedDict(Obj dictionary, const char* key, const Obj& model)
{
    const Obj present = dictionary.find(key);
    if (present.isDict() && present.number() == 0)
        return present;
    // Fills the new dictionary before adding it, because in a damaged file, `dictionary` may be the model itself.
    PDFDoc& document = *dictionary.document();
    Obj own = Access::adopt(document, makeObject(document, NewDict()).release());
    for (const QByteArray& name : model.keys())
        own.put(name.constData(), model.find(name.constData()));
    return dictionary.put(key, own);
}

// Unbalanced `q` and `Q` operators in the content of a page.
struct Balance {
    int missing = 0; // `Q` operators without a `q` before them
    int open = 0; // `q` operators without a `Q` after them
};

// Skips the data of an inline image, including its end marker.
void skipInlineImage(fz_context* context, fz_stream* content)
{
    int last = 0;
    int beforeLast = 0;
    const auto isWhiteSpace = [](int byte) { return byte == ' ' || byte == '\n' || byte == '\r' || byte == '\t'; };
    for (int byte = fz_read_byte(context, content); byte != EOF; byte = fz_read_byte(context, content)) {
        if (isWhiteSpace(beforeLast) && last == 'E' && byte == 'I') {
            const int next = fz_peek_byte(context, content);
            if (next == EOF || isWhiteSpace(next))
                return;
        }
        beforeLast = std::exchange(last, byte);
    }
}

// Counts the operators with MuPDF's lexer, because its interpreter ignores a `Q` without a `q`, and closes each open
// `q` by itself.
Balance balanceOf(const Page& page)
{
    PDFDoc& document = *page.obj().document();
    const Obj contents = page.obj().find("Contents");
    Balance balance;
    try {
        const StreamPtr content(read(document, [&](fz_context* context, pdf_document* pdf) {
            return pdf_open_contents_stream(context, pdf, raw(contents));
        }));
        read(document, [&](fz_context* context, auto) {
            pdf_lexbuf word;
            pdf_lexbuf_init(context, &word, PDF_LEXBUF_SMALL);
            for (pdf_token token = pdf_lex(context, content.get(), &word); token != PDF_TOK_EOF;
                token = pdf_lex(context, content.get(), &word)) {
                if (token != PDF_TOK_KEYWORD)
                    continue;
                const std::string_view name(word.scratch);
                if (name == "q")
                    ++balance.open;
                else if (name == "Q")
                    balance.open > 0 ? --balance.open : ++balance.missing;
                else if (name == "ID")
                    skipInlineImage(context, content.get());
            }
            pdf_lexbuf_fin(context, &word);
        });
    } catch (const EngineError&) {
        // MuPDF does not draw the content after the error either, so its operators do not count.
    }
    return balance;
}

} // namespace

QByteArray addResource(const Page& page, const char* kind, const Obj& object)
{
    const EditLock lock(*object.document());
    Obj resources = unsharedDict(page.obj(), "Resources", inheritedValue(page.obj(), "Resources"));
    Obj names = unsharedDict(resources, kind, resources.find(kind));
    QByteArray name = "Added" + QByteArray::number(object.number());
    while (names.find(name.constData()) && names.find(name.constData()) != object)
        name += 'x';
    names.put(name.constData(), object);
    return name;
}

void addContent(const Page& page, const QByteArray& content)
{
    PDFDoc& document = *page.obj().document();
    const EditLock lock(document);
    const Obj old = page.obj().find("Contents");
    std::vector<Obj> parts;
    if (old.isStream())
        parts.push_back(old);
    for (int i = 0, count = old.size(); i < count; ++i)
        parts.push_back(old.at(i));

    // Encloses the original content in `q` and `Q`, so that its changes to the graphics state do not affect added
    // content.
    if (Access::state(document).enclosedPages.insert(numberOf(raw(page))).second && !parts.empty()) {
        const auto [missing, open] = balanceOf(page);
        parts.insert(parts.begin(), document.createStream(QByteArray("q\n").repeated(1 + missing)));
        parts.push_back(document.createStream("\n" + QByteArray("Q\n").repeated(1 + missing + open)));
    }
    parts.push_back(document.createStream("\nq\n" + content + "\nQ\n"));

    Obj contents = page.obj().put("Contents", NewArray());
    for (const Obj& part : parts)
        contents.append(part);
    contentChanged(page);
}

} // namespace rudu::inner
