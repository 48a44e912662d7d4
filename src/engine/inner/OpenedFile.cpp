#include <engine/inner/OpenedFile.h>

#include <engine/inner/ChangeLog.h>
#include <engine/inner/PageTree.h>

#include <QRegularExpression>

namespace rudu::inner {

namespace {

// During its lifetime, MuPDF reads the objects as they were when this cross-reference section was the latest one.
class XrefSectionScope {
public:
    XrefSectionScope(pdf_document* pdf, int section) : _pdf(pdf) { _pdf->xref_base = section; }
    ~XrefSectionScope() { _pdf->xref_base = 0; }

private:
    pdf_document* _pdf;
};

bool hasText(fz_context* context, pdf_obj* object)
{
    const std::string_view text(pdf_to_str_buf(context, object), pdf_to_str_len(context, object));
    return !text.empty() && text != "\xFE\xFF"; // a byte order mark without text
}

// Whether an appearance may contain text. Most empty fields have an appearance, too, with a border and an empty string.
bool mayContainText(fz_context* context, pdf_obj* appearance)
{
    static const QRegularExpression textOrImage(QStringLiteral("\\(\\s*[^)\\s]|<\\s*[0-9A-Fa-f]|\\b(BI|Do)\\b"));
    if (!pdf_is_stream(context, appearance))
        return true;
    const BufferPtr content(pdf_load_stream(context, appearance));
    return QString::fromLatin1(reinterpret_cast<const char*>(content->data), qsizetype(content->len))
        .contains(textOrImage);
}

// Whether the text of an annotation is only in its appearance, because some software does not store it elsewhere.
bool isTextOnlyInAppearance(fz_context* context, pdf_obj* annotation)
{
    pdf_obj* const kind = pdf_dict_get(context, annotation, PDF_NAME(Subtype));
    return pdf_name_eq(context, kind, PDF_NAME(FreeText))
        ? !hasText(context, pdf_dict_get(context, annotation, PDF_NAME(Contents)))
        : pdf_name_eq(context, kind, PDF_NAME(Widget)) && !pdf_dict_get_inheritable(context, annotation, PDF_NAME(V))
            && mayContainText(context, pdf_dict_getp(context, annotation, "AP/N"));
}

bool isValuePreserved(fz_context* context, pdf_obj* before, pdf_obj* now);

// Whether the dictionary `now` contains all information of `before`. Ignores derived entries, such as appearances,
// which can be generated again. For streams, the caller also compares the data.
bool areEntriesPreserved(fz_context* context, pdf_obj* before, pdf_obj* now)
{
    for (int i = 0; i < pdf_dict_len(context, before); ++i) {
        pdf_obj* const key = pdf_dict_get_key(context, before, i);
        bool isDerived = pdf_name_eq(context, key, PDF_NAME(AP)) && !isTextOnlyInAppearance(context, before);
        for (pdf_obj* const name : {PDF_NAME(AS), PDF_NAME(M), PDF_NAME(ModDate), PDF_NAME(Length), PDF_NAME(Filter),
                 PDF_NAME(DecodeParms), PDF_NAME(XFA)}) // XFA repeats the form as XML
            isDerived |= pdf_name_eq(context, key, name) != 0;
        // The program removes /NeedAppearances from the form once it has generated all appearances.
        isDerived |= std::string_view(pdf_to_name(context, key)) == "NeedAppearances";
        if (!isDerived
            && !isValuePreserved(context, pdf_dict_get_val(context, before, i), pdf_dict_get(context, now, key)))
            return false;
    }
    return true;
}

// Whether `now` contains all information of `before`. Dictionaries may have additional entries, and arrays may have
// grown at the end.
bool isValuePreserved(fz_context* context, pdf_obj* before, pdf_obj* now)
{
    // Working copies contain rounded numbers, and colors are rounded to 8 bits per channel.
    constexpr float rounding = 0.002F;
    if (pdf_objcmp(context, before, now) == 0)
        return true;
    pdf_obj* const resolved = pdf_resolve_indirect(context, before);
    if (!resolved || pdf_is_null(context, resolved))
        return true;
    if (!now || pdf_is_indirect(context, now))
        return false;
    if (pdf_is_indirect(context, before)) // the page may have got its own copy of a shared /Annots array
        return pdf_is_array(context, resolved) && isValuePreserved(context, resolved, now);
    if (pdf_is_number(context, before) && pdf_is_number(context, now))
        return std::abs(pdf_to_real(context, before) - pdf_to_real(context, now)) < rounding;
    if (pdf_is_string(context, before))
        return !hasText(context, before);
    if (pdf_is_name(context, before))
        return pdf_name_eq(context, before, PDF_NAME(Off)) != 0;
    if (pdf_is_dict(context, before))
        return pdf_is_dict(context, now) && areEntriesPreserved(context, before, now);
    const int count = pdf_array_len(context, before);
    if (!pdf_is_array(context, before) || count > pdf_array_len(context, now))
        return false;
    for (int i = 0; i < count; ++i)
        if (!isValuePreserved(context, pdf_array_get(context, before, i), pdf_array_get(context, now, i)))
            return false;
    return true;
}

BufferPtr contentOf(pdf_document* pdf, int number)
{
    return BufferPtr(call([&](fz_context* context) {
        return pdf_obj_num_is_stream(context, pdf, number) ? pdf_load_stream_number(context, pdf, number) : nullptr;
    }));
}

bool haveSameContent(const BufferPtr& one, const BufferPtr& other)
{
    return one && other ? one->len == other->len && std::memcmp(one->data, other->data, one->len) == 0 : one == other;
}

// Describes each page by its object number, its rotation and the numbers of its content streams. Their data is not
// compared, because the program never changes existing content streams.
std::vector<std::vector<int>> describePages(const PDFDoc& document)
{
    std::vector<std::vector<int>> pages;
    for (const ObjPtr& reference : PageTree::read(document)) {
        const Page page(Access::share(document, reference.get()));
        const Obj contents = page.obj().find("Contents");
        pages.push_back({page.obj().number(), int(page.rotation())});
        if (!contents.isArray())
            pages.back().push_back(contents.number());
        for (int i = 0, count = contents.size(); i < count; ++i)
            pages.back().push_back(contents.at(i).number());
    }
    return pages;
}

} // namespace

OpenedFile::OpenedFile(const PDFDoc& document)
    : _document(document), _state(Access::state(document)), _section(_state.pdf->num_incremental_sections),
      _size(_state.source->size()), _xref(_state.pdf->startxref)
{
    const pdf_document* const pdf = _state.pdf;
    const auto end = [&] {
        return call([&](fz_context* context) {
            return pdf_dict_gets(context, pdf->xref_sections[_section].trailer, changesKey);
        });
    };
    if (!end())
        return;
    call([&](fz_context* context) {
        _size = pdf_to_int64(context, pdf_array_get(context, end(), 0));
        _xref = pdf_to_int64(context, pdf_array_get(context, end(), 1));
    });
    while (_section < pdf->num_xref_sections && end())
        ++_section;
    _isKnown = _state.trustsAppendedChanges && _size > 0 && _section < pdf->num_xref_sections
        && ChangeLog::consistsOfSections(_size, *_state.source);
}

// Returns the highest object number in the cross-reference sections plus one. The /Size in the file is not reliable: if
// it is too small, new objects would get the numbers of existing ones, and if it is too large, some viewers reject the
// file.
int OpenedFile::objectCount() const
{
    int count = 0;
    for (int section = _section; section < _state.pdf->num_xref_sections; ++section)
        for (const pdf_xref_subsec* part = _state.pdf->xref_sections[section].subsec; part; part = part->next)
            count = std::max(count, part->start + part->len);
    return count;
}

std::set<int> OpenedFile::changedObjects() const
{
    std::set<int> numbers;
    for (int section = 0; section < _section; ++section)
        for (const pdf_xref_subsec* part = _state.pdf->xref_sections[section].subsec; part; part = part->next)
            for (int i = 0; i < part->len; ++i)
                if (part->table[i].type != 0)
                    numbers.insert(part->start + i);
    numbers.erase(0); // the head of the free list
    numbers.erase(encryptionNumber(_state.pdf)); // never changes
    for (const int number : _state.unreadable)
        numbers.erase(number);
    return numbers;
}

std::set<int> OpenedFile::objectsAfter(qint64 offset) const
{
    std::set<int> numbers;
    for (int section = _section; section < _state.pdf->num_xref_sections; ++section)
        for (const pdf_xref_subsec* part = _state.pdf->xref_sections[section].subsec; part; part = part->next)
            for (int i = 0; i < part->len; ++i)
                if (part->table[i].type == 'n' && part->table[i].ofs > offset)
                    numbers.insert(part->start + i);
    return numbers;
}

bool OpenedFile::hasObject(int number) const
{
    for (int section = _section; section < _state.pdf->num_xref_sections; ++section)
        for (const pdf_xref_subsec* part = _state.pdf->xref_sections[section].subsec; part; part = part->next)
            if (number >= part->start && number < part->start + part->len && part->table[number - part->start].type)
                return part->table[number - part->start].type != 'f';
    return false;
}

bool OpenedFile::isPreserved(int number) const
{
    pdf_document* const pdf = _state.pdf;
    try {
        const BufferPtr content = contentOf(pdf, number);
        pdf_obj* const now =
            call([&](fz_context* context) { return pdf_get_xref_entry_no_null(context, pdf, number)->obj; });
        const XrefSectionScope earlier(pdf, _section);
        const ObjPtr before(call([&](fz_context* context) { return pdf_load_object(context, pdf, number); }));
        return haveSameContent(contentOf(pdf, number), content)
            && call([&](fz_context* context) { return isValuePreserved(context, before.get(), now); });
    } catch (const EngineError&) {
        return false;
    }
}

bool OpenedFile::hasSamePages() const
{
    const auto now = describePages(_document);
    const XrefSectionScope earlier(_state.pdf, _section);
    return describePages(_document) == now;
}

} // namespace rudu::inner
