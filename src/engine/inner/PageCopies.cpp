#include <engine/inner/Copier.h>
#include <engine/inner/ScratchPage.h>
#include <engine/inner/SharedXObjects.h>
#include <engine/PageImport.h>

#include <map>
#include <QUuid>
#include <set>

namespace rudu {

// Copies pages with their content and annotations. A form field is copied with those of its widgets that are on the
// copied pages, and is renamed if the target's form has a field of the same name. The caller locks both documents.
class PageCopies {
public:
    PageCopies(const PDFDoc& source, PDFDoc& target, std::vector<Page> originals)
        : _source(source), _target(target), _copier(source, target), _originals(std::move(originals))
    {
        std::set<int> numbers;
        for (const Page& original : _originals) {
            _copies.push_back(_target.createPage(original.mediaBox()));
            _copier.replacePage(original, _copies.back());
            numbers.insert(original.number());
        }
        if (&_source != &_target)
            _copier.exclude(inner::undrawnSharedXObjects(_source, numbers));
        _hasAllPages = int(numbers.size()) == _source.pageCount();
    }

    std::size_t count() const { return _originals.size(); }

    Page copyNext()
    {
        const std::size_t index = _copied++;
        const Page& original = _originals.at(index);
        Page copy = _copies.at(index);
        if (index == _groupEnd)
            beginNextGroup();
        copyContent(original.obj(), copy.obj());
        for (const Annot& annot : original.annots()) {
            if (!annot.isValid())
                continue;
            if (!isSourceSignature(annot))
                copy.appendAnnot(copyAnnot(annot));
            else if (annot.appearance() && annot.bounds().hasDimensions()) // many signatures are invisible
                copy.appendAnnot(copyAppearanceAsStamp(annot));
        }
        if (_copied == _groupEnd)
            copyCalculations();
        return copy;
    }

    // Copies the visibility of the copied pages' layers. Each layer gets a unique name, because MuPDF confuses layers
    // with equal dictionaries.
    void copyLayerStates()
    {
        const Obj model = _source.catalog().find("OCProperties");
        const Obj layers = model.find("OCGs");
        if (&_source == &_target || !layers.isArray())
            return;
        const bool isHiddenByDefault = areHiddenByDefault(model);
        const std::set<int> exceptions = numbersIn(model.find("D").find(isHiddenByDefault ? "ON" : "OFF"));
        Names names = namesIn(_target.catalog().find("OCProperties").find("OCGs"), "Name");
        for (int i = 0, count = layers.size(); i < count; ++i) {
            Obj copy = _copier.sharedCopy(layers.at(i));
            if (!copy)
                continue;
            copy.put("Name", addUnique(names, copy.find("Name").asText().value_or(QStringLiteral("Layer"))));
            const Obj properties = targetLayers();
            properties.find("OCGs").append(copy);
            properties.find("D").find("Order").append(copy);
            const bool isHidden = exceptions.contains(layers.at(i).number()) != isHiddenByDefault;
            if (isHidden != areHiddenByDefault(properties))
                properties.find("D").find(isHidden ? "OFF" : "ON").append(copy);
        }
        // Discards MuPDF's cached layer (OCG) configuration, so that it is read again.
        inner::edit(_target, [](fz_context* context, pdf_document* pdf) {
            pdf_drop_ocg(context, pdf);
            pdf->ocg = nullptr;
        });
    }

    void copyBookmarks()
    {
        // In reverse order, so that bookmarks refer to the first copy of a page that was copied several times.
        for (std::size_t i = _originals.size(); i-- > 0;)
            _copier.selectPageCopy(_originals[i], _copies[i]);
        copyBookmarks({}, {}, 0);
    }

private:
    using Names = std::map<QString, int>; // last suffix in use per name; avoids quadratic time for equal names

    // Begins a new group of copies. If a page is copied several times, each copy is in a different group. Links lead to
    // pages of the same group, and a form field may have widgets on several of them. Copies in different groups are
    // independent.
    void beginNextGroup()
    {
        _copier.beginNextOwner();
        _radioGroupNames.clear();
        _hasRenamedFields = false;
        std::set<int> known;
        for (; _groupEnd < _originals.size() && known.insert(_originals[_groupEnd].obj().number()).second; ++_groupEnd)
            _copier.selectPageCopy(_originals[_groupEnd], _copies[_groupEnd]);
        _isGroupComplete = known.size() == std::size_t(_source.pageCount());
    }

    // Copies the calculation order of the form (/CO), unless pages are missing or fields were renamed. Calculations
    // refer to fields by name, and could use the values of another form.
    void copyCalculations()
    {
        const Obj order = _source.catalog().find("AcroForm").find("CO");
        if (&_source == &_target || !_isGroupComplete || _hasRenamedFields || !order.isArray())
            return;
        for (int i = 0, count = order.size(); i < count; ++i)
            if (const Obj field = _copier.ownedCopy(order.at(i))) {
                Obj copies = form().find("CO");
                (copies.isArray() ? copies : form().put("CO", NewArray())).append(field);
            }
    }

    // Copies the bookmarks of copied pages, and headings without a destination if a bookmark below them is copied. If
    // the page of a bookmark was not copied, its children move up a level.
    void copyBookmarks(const Bookmark& from, const Bookmark& to, int depth)
    {
        constexpr int maxDepth = 50;
        if (depth > maxDepth)
            return;
        for (const Bookmark& original : _source.bookmarks(from)) {
            if (!_knownBookmarks.insert(original.number()).second) // the outline of a damaged file may contain cycles
                continue;
            const Action action = original.action();
            const Obj destination = copyDestination(action.destination());
            if (!destination && action.destination().isValid()) {
                copyBookmarks(original, to, depth + 1);
                continue;
            }
            Bookmark copy(_target.createObject(NewDict()));
            copyBookmarks(original, copy, depth + 1);
            // Copies bookmarks with a web address only together with all pages, because they belong to no single page.
            const bool isWebLink = action.type() == Action::Type::Uri && _hasAllPages;
            if (!destination && !isWebLink && !copy.hasChildren())
                continue;
            copy.setTitle(original.title());
            if (destination)
                copy.obj().put("Dest", destination);
            else if (isWebLink)
                copyEntries(original.obj(), copy.obj(), {"A"});
            copyEntries(original.obj(), copy.obj(), {"C", "F"});
            if (copy.hasChildren() && countOf(original) <= 0) // a negative /Count collapses the children
                copy.obj().put("Count", -countOf(copy));
            append(copy, to);
        }
    }

    static int countOf(const Bookmark& bookmark) { return bookmark.obj().find("Count").asInt().value_or(0); }

    // Appends a bookmark to the children of `parent`. `_lastBookmarks` contains the last child of each parent, because
    // searching for it would take quadratic time in a long outline.
    void append(const Bookmark& copy, const Bookmark& parent)
    {
        Bookmark& last = _lastBookmarks[parent.isValid() ? parent.number() : 0];
        if (last.isValid())
            _target.attachBookmarkAfter(last, copy);
        else
            _target.attachBookmark(copy, parent, -1);
        last = copy;
    }

    void copyEntries(const Obj& original, Obj copy, std::initializer_list<const char*> keys)
    {
        for (const char* key : keys)
            if (const Obj value = original.find(key))
                copy.put(key, _copier.copyOwned(value));
    }

    void copyContent(const Obj& original, Obj copy)
    {
        for (const char* key : {"Resources", "Contents"})
            if (const Obj value = inner::inheritedValue(original, key))
                copy.put(key, _copier.copyShared(value));
        for (const char* key : {"CropBox", "Rotate"})
            if (const Obj value = inner::inheritedValue(original, key))
                copy.put(key, _copier.copyOwned(value));
        copyEntries(original, copy, {"UserUnit", "Group", "BleedBox", "TrimBox", "ArtBox", "VP", "Tabs"});
    }

    // Whether the annotation is a signature of another document, which is not valid in the target.
    bool isSourceSignature(const Annot& annot) const
    {
        return &_source != &_target && annot.type() == AnnotType::Widget && annot.field().type() == FieldType::Signature
            && inner::inheritedValue(annot.obj(), "V");
    }

    // Copies the appearance of a signature as a stamp. In a signature field without a signature, some viewers show a
    // marker for signing instead of the appearance.
    Annot copyAppearanceAsStamp(const Annot& signature)
    {
        Annot stamp = _target.createAnnot(AnnotType::Stamp, signature.bounds());
        copyEntries(signature.obj(), stamp.obj(), {"AP", "AS", "F"});
        return stamp;
    }

    Annot copyAnnot(const Annot& original)
    {
        const bool isWidget = original.type() == AnnotType::Widget;
        const Obj field = isWidget ? original.obj().find("Parent") : Obj();
        if (field.isDict())
            copyField(field); // must be copied before the widget, which refers to it
        Annot copy(_copier.copyOwned(original.obj()));
        copy.obj().erase("StructParent");
        if (&_source == &_target && copy.obj().find("NM"))
            copy.setUniqueId(QUuid::createUuid().toString(QUuid::WithoutBraces));
        if (isWidget) {
            addToForm(copy.obj(), field);
            renameFont(copy.obj());
        }
        // Stores an appearance if the source leaves it to viewers to generate one, because the target's form may not
        // request that (/NeedAppearances).
        if (isWidget && &_source != &_target && inner::showsValue(original.field())
            && inner::needsGeneratedAppearance(original))
            copy.setAppearance(_target.copyObject(_scratch.drawCopy(original).appearance()));
        // Replaces named destinations, which are missing or different in another document.
        const Action action = original.action();
        if (&_source != &_target && action.type() == Action::Type::GoTo) {
            copy.obj().erase("A");
            copy.obj().put("Dest", copyDestination(action.destination()));
        }
        return copy;
    }

    // Copies a field without its widgets. `addToForm` adds each of them when it is copied.
    Obj copyField(const Obj& original, int depth = 0)
    {
        if (const Obj known = _copier.ownedCopy(original))
            return known;
        Obj copy = _copier.beginOwnedCopy(original);
        for (const QByteArray& key : original.keys())
            if (key != "Kids" && key != "Parent")
                copy.put(key.constData(), _copier.copyOwned(original.find(key.constData())));
        copy.put("Kids", NewArray());
        addToForm(copy, original.find("Parent"), depth + 1);
        renameFont(copy);
        return copy;
    }

    void addToForm(Obj copy, const Obj& originalParent, int depth = 0)
    {
        if (originalParent.isDict() && depth < inner::maxObjectDepth) {
            Obj parent = copyField(originalParent, depth);
            copy.put("Parent", parent);
            if (!parent.find("Kids").isArray()) // the parent was copied as a widget, and so without /Kids
                parent.put("Kids", NewArray());
            parent.find("Kids").append(copy);
            return;
        }
        Obj fields = form().find("Fields");
        if (_names.empty())
            _names = namesIn(fields, "T");
        const QString wanted = copy.find("T").asText().value_or(QString());
        QString ownName;
        QString& name =
            !wanted.isEmpty() && Field(copy).type() == FieldType::RadioButton ? _radioGroupNames[wanted] : ownName;
        if (name.isEmpty())
            name = addUnique(_names, wanted.isEmpty() ? QStringLiteral("Field") : wanted);
        _hasRenamedFields |= name != wanted;
        copy.put("T", name);
        if (&_source != &_target) // the target's form may have other defaults, or none
            for (const char* key : {"DA", "Q"})
                if (const Obj value = _source.catalog().find("AcroForm").find(key); value && !copy.find(key))
                    copy.put(key, _copier.copyShared(value));
        fields.append(copy);
    }

    static Names namesIn(const Obj& objects, const char* key)
    {
        Names names;
        for (int i = 0, count = objects.isArray() ? objects.size() : 0; i < count; ++i)
            names.emplace(objects.at(i).find(key).asText().value_or(QString()), 1);
        return names;
    }
    static QString addUnique(Names& names, const QString& wanted)
    {
        QString name = wanted;
        while (!names.emplace(name, 1).second)
            name = wanted + u'_' + QString::number(++names[wanted]);
        return name;
    }

    // Returns the form of the target, and adds the fonts of the source's form to it.
    Obj form()
    {
        Obj form = _target.catalog().find("AcroForm");
        const Obj model = _source.catalog().find("AcroForm");
        if (!form.isDict()) {
            form = _target.createObject(NewDict());
            for (const char* key : {"DR", "DA", "Q"})
                if (const Obj value = model.find(key))
                    form.put(key, _copier.copyShared(value));
            _target.catalog().put("AcroForm", form);
        }
        if (!form.find("Fields").isArray())
            form.put("Fields", NewArray());
        const Obj modelFonts = model.find("DR").find("Font");
        for (const QByteArray& name : modelFonts.keys())
            if (&_source != &_target && !_fontNames.contains(name))
                _fontNames[name] = addFont(form, name, modelFonts.find(name.constData()));
        return form;
    }

    // Adds a font to the target's form and returns its name there. The font is renamed if the form has another one of
    // that name: office software names fonts F1, F2 and so on, and embeds only the characters of the document.
    QByteArray addFont(const Obj& form, const QByteArray& wanted, const Obj& original)
    {
        Obj fonts = inner::dictAt(inner::dictAt(form, "DR"), "Font");
        const QByteArray baseFont = original.find("BaseFont").asName().value_or(QByteArray());
        QByteArray name = wanted;
        for (int number = 2; const Obj known = fonts.find(name.constData()); ++number) {
            if (known == _copier.sharedCopy(original)
                || (!baseFont.contains('+') && known.find("BaseFont").asName() == baseFont))
                return name;
            name = wanted + '_' + QByteArray::number(number);
        }
        fonts.put(name.constData(), _copier.copyShared(original));
        return name;
    }

    void renameFont(Obj field) const
    {
        const QByteArray style = field.find("DA").asBytes().value_or(QByteArray());
        const QByteArray font = DefaultAppearance::parse(style).font;
        if (const auto name = _fontNames.find(font); name != _fontNames.end() && name->second != font)
            field.put("DA", QByteArray(style).replace('/' + font, '/' + name->second));
    }

    // Returns null if the page of the destination was not copied.
    Obj copyDestination(const Destination& original)
    {
        const Obj page = original.page() ? _copier.copyShared(original.page().obj()) : Obj();
        if (!page)
            return {};
        constexpr int maxEntries = 6;
        Obj copy = inner::Access::adopt(_target, inner::makeObject(_target, NewArray()).release());
        copy.append(page);
        for (int i = 1, count = std::min(original.obj().size(), maxEntries); i < count; ++i)
            copy.append(_copier.copyShared(original.obj().at(i)));
        return copy;
    }

    // Whether layers are hidden that are neither in /ON nor in /OFF.
    static bool areHiddenByDefault(const Obj& properties)
    {
        return properties.find("D").find("BaseState").asName() == "OFF";
    }

    static std::set<int> numbersIn(const Obj& references)
    {
        std::set<int> numbers;
        for (int i = 0, count = references.isArray() ? references.size() : 0; i < count; ++i)
            numbers.insert(references.at(i).number());
        return numbers;
    }

    Obj targetLayers()
    {
        Obj properties = _target.catalog().find("OCProperties");
        if (!properties.isDict()) {
            properties = _target.createObject(NewDict());
            _target.catalog().put("OCProperties", properties);
        }
        if (!properties.find("OCGs").isArray())
            properties.put("OCGs", NewArray());
        if (!properties.find("D").isDict())
            properties.put("D", NewDict());
        for (const char* key : {"Order", "ON", "OFF"})
            if (!properties.find("D").find(key).isArray())
                properties.find("D").put(key, NewArray());
        return properties;
    }

    const PDFDoc& _source;
    PDFDoc& _target;
    inner::Copier _copier;
    const std::vector<Page> _originals;
    std::vector<Page> _copies;
    std::size_t _copied = 0;
    std::size_t _groupEnd = 0; // end of the current group, see `beginNextGroup`
    bool _isGroupComplete = false; // the current group contains all pages of the source
    bool _hasRenamedFields = false; // a field of the current group was renamed
    bool _hasAllPages = false; // all groups together contain all pages of the source
    std::set<int> _knownBookmarks;
    Names _names; // names of the top-level fields in the target's form
    std::map<QByteArray, QByteArray> _fontNames; // names in the target's form, by name in the source's form
    // New names of radio button fields, by original name. Fields with the same name get the same new name.
    std::map<QString, QString> _radioGroupNames;
    std::map<int, Bookmark> _lastBookmarks; // last copied child of each bookmark; 0: last one at the top level
    inner::ScratchPage _scratch;
};

static std::vector<Page> pagesOf(const PDFDoc& document, const std::vector<int>& numbers)
{
    std::vector<Page> pages;
    for (const int number : numbers)
        pages.push_back(document.page(number));
    return pages;
}

Page PDFDoc::copyPage(const Page& page)
{
    const inner::EditLock lock(*this);
    return PageCopies(*this, *this, {page}).copyNext();
}

std::vector<Page> PDFDoc::importPages(PDFDoc& source, const std::vector<int>& numbers, bool withBookmarks)
{
    const std::scoped_lock lock(mutex(), source.mutex());
    PageCopies copies(source, *this, pagesOf(source, numbers));
    std::vector<Page> pages;
    while (pages.size() < copies.count())
        pages.push_back(copies.copyNext());
    copies.copyLayerStates();
    if (withBookmarks)
        copies.copyBookmarks();
    return pages;
}

PageImport::PageImport(std::shared_ptr<PDFDoc> source, std::shared_ptr<PDFDoc> target, const std::vector<int>& numbers)
    : _source(std::move(source)), _target(std::move(target))
{
    const std::scoped_lock lock(_target->mutex(), _source->mutex());
    _copies = std::make_unique<PageCopies>(*_source, *_target, pagesOf(*_source, numbers));
}

PageImport::~PageImport()
{
    const std::scoped_lock lock(_target->mutex(), _source->mutex());
    _copies.reset();
}

Page PageImport::copyNext()
{
    const std::scoped_lock lock(_target->mutex(), _source->mutex());
    return _copies->copyNext();
}

void PageImport::finish()
{
    const std::scoped_lock lock(_target->mutex(), _source->mutex());
    _copies->copyBookmarks();
    _copies->copyLayerStates();
}

} // namespace rudu
