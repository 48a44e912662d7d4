#include <engine/inner/SharedXObjects.h>

#include <array>
#include <cstring>
#include <functional>
#include <map>

namespace rudu {

namespace {

using Pages = std::vector<Page>;
using Numbers = std::unordered_set<int>;

// Finds all XObjects that pages draw, including those in form XObjects, patterns, masks, Type 3 glyphs and annotations.
class DrawnXObjects {
public:
    Numbers numbers;

    void add(const Page& page)
    {
        _pageResources = inner::inheritedValue(page.obj(), "Resources");
        const Obj contents = page.obj().find("Contents");
        const bool isArray = contents.isArray();
        for (int i = 0, count = isArray ? contents.size() : 1; i < count; ++i)
            addContent(isArray ? contents.at(i) : contents, _pageResources);
        for (const Annot& annot : page.annots())
            addAppearances(annot.obj().find("AP"));
    }

private:
    void addContent(const Obj& content, const Obj& resources, int depth = 0)
    {
        if (content.isStream() && depth < inner::maxObjectDepth
            && _seen.emplace(inner::idOf(content), inner::idOf(resources), inner::idOf(_pageResources)).second)
            for (const QByteArray& name : namesIn(content))
                addResource(name, resources, depth);
    }

    void addResource(const QByteArray& name, const Obj& resources, int depth)
    {
        constexpr qint64 lookupCost = 256; // takes as much time as reading this many characters
        addToReadSize(lookupCost);
        const auto findResource = [&](const char* kind) {
            const Obj own = resources.find(kind).find(name.constData());
            return own ? own : _pageResources.find(kind).find(name.constData()); // many viewers look there, too
        };
        const Obj part = findResource("XObject");
        for (const Obj& one : {part, part.find("SMask"), part.find("Mask")}) // masks may be in the resources, too
            numbers.insert(one.number());
        const Obj font = findResource("Font");
        const Obj charProcs = font.find("CharProcs");
        for (const Obj& form : {part, findResource("Pattern"), findResource("ExtGState").find("SMask").find("G")})
            addForm(form, resources, depth);
        for (const QByteArray& glyphName : charProcs.keys())
            addContent(charProcs.find(glyphName.constData()), font.find("Resources"), depth + 1);
    }

    void addForm(const Obj& form, const Obj& outerResources, int depth)
    {
        const Obj own = form.find("Resources");
        if (form.find("Subtype").asName() != "Image")
            addContent(form, own ? own : outerResources, depth + 1);
    }

    // Adds the appearances of an annotation, which may have several states.
    void addAppearances(const Obj& appearances, int depth = 0)
    {
        constexpr int maxDepth = 2;
        for (const QByteArray& key : depth < maxDepth ? appearances.keys() : std::vector<QByteArray>()) {
            const Obj form = appearances.find(key.constData());
            const Obj own = form.find("Resources");
            if (!form.isStream())
                addAppearances(form, depth + 1);
            else if (!own || own.find("XObject") || own.find("Pattern")) // other appearances draw no XObjects
                addForm(form, _pageResources, depth);
        }
    }

    // Returns all names in a content stream. The result may also contain parts of strings and images that look like
    // names, because no name may be missed. It is cached, because thousands of pages may share one stream.
    const std::set<QByteArray>& namesIn(const Obj& content)
    {
        const auto [known, isNew] = _names.try_emplace(inner::idOf(content));
        if (!isNew)
            return known->second;
        const PDFDoc& document = *content.document();
        const inner::StreamPtr stream(inner::read(document,
            [&](fz_context* context, pdf_document*) { return pdf_open_stream(context, inner::raw(content)); }));
        std::array<char, 4096> text;
        QByteArray name;
        bool isName = false;
        const auto finishName = [&] {
            known->second.insert(QByteArray::fromPercentEncoding(name, '#'));
            known->second.insert(std::exchange(name, {}));
        };
        const auto readNext = [&] {
            return inner::read(document, [&](fz_context* context, pdf_document*) {
                return fz_read(context, stream.get(), reinterpret_cast<uchar*>(text.data()), text.size());
            });
        };
        for (std::size_t count = readNext(); count > 0; count = readNext()) {
            addToReadSize(qint64(count));
            for (const char character : std::string_view(text.data(), count)) {
                const bool isEnd = isName && std::strchr("/ \n\r\t\f<[(>])%{}", character);
                if (isEnd)
                    finishName();
                isName = character == '/' || (isName && !isEnd);
                if (isName && character != '/')
                    name += character;
            }
        }
        finishName();
        return known->second;
    }

    void addToReadSize(qint64 size)
    {
        constexpr qint64 maxSize = qint64(1) << 30; // malicious files have a thousand times as much
        if ((_readSize += size) > maxSize)
            throw FormatError(QStringLiteral("These pages have too much content."));
    }

    Obj _pageResources;
    qint64 _readSize = 0;
    std::map<inner::ObjectId, std::set<QByteArray>> _names; // names in each content stream
    // Processed content streams, each with its resources and those of the page.
    std::set<std::tuple<inner::ObjectId, inner::ObjectId, inner::ObjectId>> _seen;
};

// Calls `work` for each XObject dictionary in the resources of the pages, including those of nested form XObjects.
// Software that adds stamps or page numbers often moves the content of a page to a form XObject, with all resources.
void forEachXObjectDict(const Pages& pages, const std::function<void(Obj)>& work)
{
    std::set<inner::ObjectId> seen;
    std::vector<Obj> lists;
    const auto add = [&](const Obj& resources) {
        if (const Obj parts = resources.find("XObject"); parts && seen.insert(inner::idOf(parts)).second)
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

Numbers xObjectsListedBy(const Pages& pages)
{
    Numbers numbers;
    forEachXObjectDict(pages, [&](const Obj& parts) {
        for (const QByteArray& name : parts.keys())
            numbers.insert(parts.find(name.constData()).number());
    });
    return numbers;
}

Numbers xObjectsListedByBoth(const Pages& some, const Pages& others)
{
    Numbers numbers = xObjectsListedBy(some);
    std::erase_if(numbers, [listed = xObjectsListedBy(others)](int number) { return !listed.contains(number); });
    return numbers;
}

// Returns the XObjects from `numbers` that none of the pages draws.
Numbers notDrawnBy(Numbers numbers, const Pages& pages)
{
    DrawnXObjects drawn;
    try {
        for (auto page = pages.begin(); page != pages.end() && !numbers.empty(); ++page) {
            drawn.add(*page);
            std::erase_if(numbers, [&](int number) { return drawn.numbers.contains(number); });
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

Numbers inner::undrawnSharedXObjects(const PDFDoc& document, const std::set<int>& pageNumbers)
{
    const ReadLock lock(document);
    const auto [these, others] = split(document, pageNumbers);
    return notDrawnBy(xObjectsListedByBoth(these, others), these);
}

void PDFDoc::removeResourcesOnlyUsedBy(const std::set<int>& pageNumbers)
{
    const inner::EditLock lock(*this);
    const auto [these, others] = split(*this, pageNumbers);
    Numbers removable = xObjectsListedByBoth(these, others);
    std::erase_if(removable, [undrawn = notDrawnBy(removable, these)](int number) { return undrawn.contains(number); });
    // Keeps only the objects that no other page draws. Stops reading the other pages when no object is left.
    removable = notDrawnBy(std::move(removable), others);
    forEachXObjectDict(removable.empty() ? Pages() : others, [&](Obj parts) {
        for (const QByteArray& name : parts.keys())
            if (removable.contains(parts.find(name.constData()).number()))
                parts.erase(name.constData());
    });
}

} // namespace rudu
