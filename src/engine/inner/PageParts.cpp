#include <engine/inner/PageParts.h>

#include <array>
#include <cstring>
#include <functional>
#include <map>

namespace rudu {

namespace {

using Pages = std::vector<Page>;
using Numbers = std::unordered_set<int>;

// Finds all XObjects that pages draw, including those in other forms, patterns, masks, Type 3 glyphs and annotations.
class PaintedParts {
public:
    Numbers numbers;

    void add(const Page& page)
    {
        _pageResources = inner::inheritedValue(page.obj(), "Resources");
        const Obj contents = page.obj().find("Contents");
        const bool isInPieces = contents.isArray();
        for (int i = 0, count = isInPieces ? contents.size() : 1; i < count; ++i)
            addContent(isInPieces ? contents.at(i) : contents, _pageResources);
        for (const Annot& annot : page.annots())
            addDrawings(annot.obj().find("AP"));
    }

private:
    void addContent(const Obj& content, const Obj& resources, int depth = 0)
    {
        if (content.isStream() && depth < inner::deepestObject
            && _seen.emplace(inner::placeOf(content), inner::placeOf(resources), inner::placeOf(_pageResources)).second)
            for (const QByteArray& name : namesIn(content))
                addNamed(name, resources, depth);
    }

    void addNamed(const QByteArray& name, const Obj& resources, int depth)
    {
        constexpr qint64 asLong = 256; // takes as much time as reading this many characters
        countReading(asLong);
        const auto meant = [&](const char* kind) {
            const Obj own = resources.find(kind).find(name.constData());
            return own ? own : _pageResources.find(kind).find(name.constData()); // many readers look there, too
        };
        const Obj part = meant("XObject");
        for (const Obj& one : {part, part.find("SMask"), part.find("Mask")}) // masks may be in the resources, too
            numbers.insert(one.number());
        const Obj font = meant("Font");
        const Obj letters = font.find("CharProcs");
        for (const Obj& drawing : {part, meant("Pattern"), meant("ExtGState").find("SMask").find("G")})
            addDrawing(drawing, resources, depth);
        for (const QByteArray& letter : letters.keys())
            addContent(letters.find(letter.constData()), font.find("Resources"), depth + 1);
    }

    void addDrawing(const Obj& drawing, const Obj& resourcesAround, int depth)
    {
        const Obj own = drawing.find("Resources");
        if (drawing.find("Subtype").asName() != "Image")
            addContent(drawing, own ? own : resourcesAround, depth + 1);
    }

    // Adds the appearances of an annotation, which may have several states.
    void addDrawings(const Obj& drawings, int depth = 0)
    {
        constexpr int deepest = 2;
        for (const QByteArray& key : depth < deepest ? drawings.keys() : std::vector<QByteArray>()) {
            const Obj drawing = drawings.find(key.constData());
            const Obj own = drawing.find("Resources");
            if (!drawing.isStream())
                addDrawings(drawing, depth + 1);
            else if (!own || own.find("XObject") || own.find("Pattern")) // most appearances only draw lines
                addDrawing(drawing, _pageResources, depth);
        }
    }

    // Returns all names in a content stream. The result may also contain parts of strings and images that look like
    // names, because no name may be missed. It is cached, because thousands of pages may share one stream.
    const std::set<QByteArray>& namesIn(const Obj& content)
    {
        const auto [known, isNew] = _names.try_emplace(inner::placeOf(content));
        if (!isNew)
            return known->second;
        const PDFDoc& document = *content.document();
        const inner::StreamHold stream(inner::read(document,
            [&](fz_context* context, pdf_document*) { return pdf_open_stream(context, inner::raw(content)); }));
        std::array<char, 4096> text;
        QByteArray name;
        bool isName = false;
        const auto finishName = [&] {
            known->second.insert(QByteArray::fromPercentEncoding(name, '#'));
            known->second.insert(std::exchange(name, {}));
        };
        const auto readOn = [&] {
            return inner::read(document, [&](fz_context* context, pdf_document*) {
                return fz_read(context, stream.get(), reinterpret_cast<uchar*>(text.data()), text.size());
            });
        };
        for (std::size_t count = readOn(); count > 0; count = readOn()) {
            countReading(qint64(count));
            for (const char letter : std::string_view(text.data(), count)) {
                const bool isEnd = isName && std::strchr("/ \n\r\t\f<[(>])%{}", letter);
                if (isEnd)
                    finishName();
                isName = letter == '/' || (isName && !isEnd);
                if (isName && letter != '/')
                    name += letter;
            }
        }
        finishName();
        return known->second;
    }

    void countReading(qint64 letters)
    {
        constexpr qint64 most = qint64(1) << 30; // malicious files have a thousand times as much
        if ((_readSize += letters) > most)
            throw FormatError(QStringLiteral("These pages have too much content."));
    }

    Obj _pageResources;
    qint64 _readSize = 0;
    std::map<inner::Place, std::set<QByteArray>> _names; // names in each content stream
    std::set<std::tuple<inner::Place, inner::Place, inner::Place>> _seen; // processed streams and their resources
};

// Calls `work` for each XObject dictionary in the resources of the pages, including those of nested forms. Software
// that adds stamps or page numbers often moves the content of a page to a form with all of its resources.
void forEachList(const Pages& pages, const std::function<void(Obj)>& work)
{
    std::set<inner::Place> seen;
    std::vector<Obj> lists;
    const auto add = [&](const Obj& resources) {
        if (const Obj parts = resources.find("XObject"); parts && seen.insert(inner::placeOf(parts)).second)
            lists.push_back(parts);
    };
    for (const Page& page : pages)
        add(inner::inheritedValue(page.obj(), "Resources"));
    while (!lists.empty()) {
        const Obj parts = std::move(lists.back());
        lists.pop_back();
        for (const QByteArray& name : parts.keys())
            add(parts.find(name.constData()).find("Resources"));
        work(parts);
    }
}

Numbers listedBy(const Pages& pages)
{
    Numbers numbers;
    forEachList(pages, [&](const Obj& parts) {
        for (const QByteArray& name : parts.keys())
            numbers.insert(parts.find(name.constData()).number());
    });
    return numbers;
}

Numbers listedByBoth(const Pages& some, const Pages& others)
{
    Numbers numbers = listedBy(some);
    std::erase_if(numbers, [listed = listedBy(others)](int number) { return !listed.contains(number); });
    return numbers;
}

// Returns those of the objects that the pages do not draw.
Numbers unpaintedOf(Numbers numbers, const Pages& pages)
{
    PaintedParts painted;
    try {
        for (auto page = pages.begin(); page != pages.end() && !numbers.empty(); ++page) {
            painted.add(*page);
            std::erase_if(numbers, [&](int number) { return painted.numbers.contains(number); });
        }
    } catch (const Error&) {
        return {}; // unreadable content may draw any of them
    }
    return numbers;
}

struct Split {
    Pages these, others;
};
Split split(const PDFDoc& document, const std::set<int>& pageNumbers)
{
    Split pages;
    try {
        for (int number = 1; number <= document.pageCount(); ++number)
            (pageNumbers.contains(number) ? pages.these : pages.others).push_back(document.page(number));
    } catch (const Error&) {
        return {}; // a damaged file may have fewer pages than its page count
    }
    return pages;
}

} // namespace

Numbers inner::partsOfOthers(const PDFDoc& document, const std::set<int>& pageNumbers)
{
    const ReadLock lock(document);
    const auto [these, others] = split(document, pageNumbers);
    return unpaintedOf(listedByBoth(these, others), these);
}

void PDFDoc::removePartsOf(const std::set<int>& pageNumbers)
{
    const inner::EditLock lock(*this);
    const auto [these, others] = split(*this, pageNumbers);
    Numbers gone = listedByBoth(these, others);
    std::erase_if(gone, [foreign = unpaintedOf(gone, these)](int number) { return foreign.contains(number); });
    gone = unpaintedOf(std::move(gone), others); // reads all other pages, but only if there is something to remove
    forEachList(gone.empty() ? Pages() : others, [&](Obj parts) {
        for (const QByteArray& name : parts.keys())
            if (gone.contains(parts.find(name.constData()).number()))
                parts.erase(name.constData());
    });
}

} // namespace rudu
