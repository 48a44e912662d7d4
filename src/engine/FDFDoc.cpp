#include <engine/FDFDoc.h>

#include <engine/Field.h>
#include <engine/inner/Copier.h>
#include <engine/inner/Xfdf.h>
#include <engine/ReadingLimit.h>

#include <algorithm>
#include <array>
#include <functional>
#include <QHash>
#include <QRegularExpression>
#include <QXmlStreamReader>
#include <unordered_map>

namespace rudu {

using inner::Copier;
using inner::toXmlText;

namespace {

const QString xfdfNamespace = QStringLiteral("http://ns.adobe.com/xfdf/");
// XFDF cannot represent appearance streams, measurements and many other entries. The file therefore also contains the
// original annotations as an embedded PDF document, in an element that other programs ignore.
const QString ownNamespace = QStringLiteral("urn:quillmark:annotations");
constexpr const char* listKey = "Annotations";

QByteArray toPdf(const std::vector<Annot>& annots)
{
    const auto container = PDFDoc::create();
    Obj list = container->catalog().put(listKey, NewArray());
    Copier copier(*annots.front().obj().document(), *container);
    for (const Annot& annot : annots)
        list.append(copier.copyOwned(annot.obj()));
    return container->saveToBuffer();
}

// Returns the field's values, or a single empty one if nothing is selected.
std::vector<QString> valuesOf(const Field& field)
{
    std::vector<QString> values = field.values();
    if (values.empty())
        values.emplace_back();
    std::ranges::transform(values, values.begin(), toXmlText);
    return values;
}

// Writes qualified names such as "address.street" as nested field elements.
class FieldWriter {
public:
    explicit FieldWriter(QXmlStreamWriter& xml) : _xml(xml) { }

    void write(const QString& name, const std::vector<QString>& values)
    {
        const QStringList parts = name.split('.');
        qsizetype common = 0;
        while (common < std::min(_openElements.size(), parts.size() - 1) && _openElements[common] == parts[common])
            ++common;
        closeTo(common);
        for (const QString& part : parts.mid(common)) {
            _xml.writeStartElement(QStringLiteral("field"));
            _xml.writeAttribute(QStringLiteral("name"), toXmlText(part));
            _openElements += part;
        }
        for (const QString& value : values)
            _xml.writeTextElement(QStringLiteral("value"), value);
    }

    void closeTo(qsizetype depth)
    {
        for (; _openElements.size() > depth; _openElements.removeLast())
            _xml.writeEndElement();
    }

private:
    QXmlStreamWriter& _xml;
    QStringList _openElements;
};

using OnValue = std::function<void(const QString& fieldName, const QString& value)>;

void readFields(QXmlStreamReader& xml, const QString& parentName, const OnValue& onValue, int depth = 0)
{
    constexpr int maxDepth = 100;
    while (xml.readNextStartElement()) {
        if (xml.name() == u"field" && depth < maxDepth) {
            const QString name = xml.attributes().value("name").toString();
            readFields(xml, parentName.isEmpty() ? name : parentName + '.' + name, onValue, depth + 1);
        } else if (xml.name() == u"value") {
            onValue(parentName, xml.readElementText());
        } else {
            xml.skipCurrentElement();
        }
    }
}

// Whether the annotation is defined by points. Its /Rect is then recalculated each time the annotation is drawn, and
// may differ between two equal annotations.
bool hasPoints(const Annot& annot)
{
    constexpr std::array keys = {"QuadPoints", "L", "Vertices", "InkList"};
    return std::ranges::any_of(keys, [&](const char* key) { return bool(annot.obj().find(key)); });
}

QString toXfdfText(const Annot& annot)
{
    QString text;
    QXmlStreamWriter xml(&text);
    inner::writeXfdf(xml, annot, 1);
    static const QRegularExpression rectangle(QStringLiteral(R"( rect="[^"]*")"));
    return hasPoints(annot) ? text.remove(rectangle) : text;
}

std::vector<Annot> annotsWithoutId(const Page& page)
{
    std::vector<Annot> annots = page.annots();
    std::erase_if(annots, [](const Annot& annot) { return !annot.isMarkup() || !annot.uniqueId().isEmpty(); });
    return annots;
}

// Finds an annotation with the same content as `annot`, removes it from the list and returns it. This prevents
// duplicates if annotations without an ID are imported twice.
Annot takeEqual(std::vector<Annot>& annots, const Annot& annot)
{
    const QString text = toXfdfText(annot);
    const auto match = std::ranges::find(annots, text, toXfdfText);
    if (match == annots.end())
        return {};
    Annot found = std::move(*match);
    annots.erase(match);
    return found;
}

// Whether the annotation was moved. A text box that was only resized for its new text still has a corner in the same
// place.
bool isMoved(const Annot& annot, const Annot& before)
{
    const auto corners = annot.bounds().enumeratePoints(RotationDirection::Clockwise);
    const auto earlier = before.bounds().enumeratePoints(RotationDirection::Clockwise);
    return std::ranges::find_first_of(corners, earlier) == corners.end();
}

// Whether `annot` is older than `present`, the version on the page. Usually the modification dates decide. But if one
// user has added text, and another one has moved or recolored the annotation without having that text yet, the version
// with the longer text counts as newer, so that the added text is not lost.
bool isOutdated(const Annot& annot, const Annot& present)
{
    const QString text = toXmlText(annot.contents());
    const QString presentText = toXmlText(present.contents());
    const bool isContinuation = text.startsWith(presentText); // not `contains`: "12.7 in" does not continue "2.7 in"
    const bool isOnlyTextChanged = !isMoved(annot, present) && annot.color() == present.color();
    if (text != presentText && !isOnlyTextChanged && (isContinuation || presentText.startsWith(text)))
        return !isContinuation;
    const auto date = annot.modificationDate();
    return date && present.modificationDate() > date;
}

// Maps the object number of a replaced or skipped annotation to the annotation that is on the page instead.
using Replacements = std::unordered_map<int, Obj>;

// Merges imported annotations into a page. Each one replaces its older version.
class PageMerge {
public:
    PageMerge(Page page, Copier& copier, Replacements& replacements)
        : _page(std::move(page)), _copier(copier), _replacements(replacements), _annotsWithoutId(annotsWithoutId(_page))
    {
    }

    // Returns the added annotation, or an invalid one if the page already has this or a newer version.
    Annot add(const Annot& annot)
    {
        const Annot copy(_copier.copyOwned(annot.obj()));
        const QString id = annot.uniqueId();
        if (const Annot match = id.isEmpty() ? takeEqual(_annotsWithoutId, annot) : Annot(); match.isValid()) {
            _replacements.emplace(copy.obj().number(), match.obj());
            return {};
        }
        if (const int index = id.isEmpty() ? -1 : indexOf(id); index >= 0) {
            if (const Annot present = _page.annot(index); isOutdated(annot, present)) {
                _replacements.emplace(copy.obj().number(), present.obj());
                return {};
            }
            replace(index, copy);
        } else {
            append(copy);
            appendPopupOf(copy);
        }
        return copy;
    }

    // Call this after adding all annotations. If an annotation was replaced or skipped, its replies then refer to the
    // annotation that is on the page instead.
    void redirectReplies() const
    {
        for (const Annot& annot : _page.annots()) {
            const Obj original = annot.obj().find("IRT");
            const auto found = original ? _replacements.find(original.number()) : _replacements.end();
            if (found != _replacements.end())
                annot.obj().put("IRT", found->second);
        }
    }

private:
    int indexOf(const QString& id)
    {
        if (_ids.empty())
            std::ranges::transform(_page.annots(), std::back_inserter(_ids), &Annot::uniqueId);
        const auto found = std::ranges::find(_ids, id);
        return found == _ids.end() ? -1 : int(found - _ids.begin());
    }

    void replace(int index, const Annot& copy)
    {
        const Annot replaced = _page.annot(index);
        _replacements.emplace(replaced.obj().number(), copy.obj());
        _page.removeAnnot(index);
        _page.insertAnnot(index, copy);
        const int popupIndex = inner::indexIn(_page.obj().find("Annots"), replaced.obj().find("Popup"));
        if (popupIndex < _page.annotCount()) { // the replaced annotation has a popup on this page
            _page.removeAnnot(popupIndex);
            _ids.erase(_ids.begin() + popupIndex);
        }
        appendPopupOf(copy);
    }

    void append(const Annot& annot)
    {
        _page.appendAnnot(annot);
        if (!_ids.empty())
            _ids.push_back(annot.uniqueId());
    }

    void appendPopupOf(const Annot& annot)
    {
        if (const Annot popup(annot.obj().find("Popup")); popup.isValid())
            append(popup);
    }

    Page _page;
    Copier& _copier;
    Replacements& _replacements;
    std::vector<Annot> _annotsWithoutId; // existing annotations without an ID
    std::vector<QString> _ids; // IDs of all annotations in page order; filled when first needed
};

// Creates annotations from the elements of an XFDF file.
class AnnotReader {
public:
    // Reads the embedded PDF document, which contains the original annotations.
    void readEmbeddedPdf(const QByteArray& pdf)
    {
        _embeddedPdf = PDFDoc::open(pdf);
        const Obj list = _embeddedPdf->catalog().find(listKey);
        for (int i = 0, count = list.size(); i < count; ++i)
            _embeddedAnnots.emplace_back(list.at(i));
    }

    // Returns an invalid annotation if the element does not describe an annotation.
    Annot read(QXmlStreamReader& xml)
    {
        const AnnotType type = inner::typeOfXfdf(xml.name());
        if (type == AnnotType::Unknown) {
            xml.skipCurrentElement();
            return {};
        }
        Annot annot = take(type, xml.attributes().value("name").toString());
        if (const QString original = inner::readXfdf(xml, annot); !original.isEmpty())
            _replies.emplace_back(annot, original);
        _byId.insert(annot.uniqueId(), annot);
        return annot;
    }

    // Call this after reading all annotations, because a reply may precede the annotation that it refers to.
    void connectReplies() const
    {
        for (const auto& [reply, original] : _replies)
            if (_byId.contains(original) && !reply.obj().find("IRT"))
                reply.obj().put("IRT", _byId.value(original).obj());
    }

private:
    Annot take(AnnotType type, const QString& id)
    {
        const auto found = std::ranges::find_if(_embeddedAnnots,
            [&](const Annot& annot) { return annot.type() == type && toXmlText(annot.uniqueId()) == id; });
        if (found == _embeddedAnnots.end())
            return _embeddedPdf->createAnnot(type, {});
        Annot annot = std::move(*found);
        _embeddedAnnots.erase(found);
        return annot;
    }

    std::shared_ptr<PDFDoc> _embeddedPdf = PDFDoc::create();
    std::vector<Annot> _embeddedAnnots;
    QHash<QString, Annot> _byId;
    std::vector<std::pair<Annot, QString>> _replies;
};

} // namespace

FDFDoc FDFDoc::extract(const PDFDoc& document)
{
    const inner::ReadLock lock(document);
    FDFDoc result;
    for (int number = 1; number <= document.pageCount(); ++number)
        for (const Annot& annot : document.page(number).annots())
            if (annot.isMarkup())
                result._annots.push_back({number, annot});
    for (const Field& field : document.fields()) {
        const bool hasValue = field.type() != FieldType::PushButton && field.type() != FieldType::Signature;
        if (hasValue && !field.has(FieldFlag::Password))
            result._fields.insert_or_assign(field.name(), valuesOf(field));
    }
    return result;
}

QByteArray FDFDoc::toXfdf() const
{
    QByteArray result;
    QXmlStreamWriter xml(&result);
    xml.setAutoFormatting(false);
    xml.writeStartDocument();
    xml.writeStartElement(QStringLiteral("xfdf"));
    xml.writeDefaultNamespace(xfdfNamespace);
    xml.writeAttribute(QStringLiteral("xml:space"), QStringLiteral("preserve"));
    if (!_pdfFileName.isEmpty()) {
        xml.writeStartElement(QStringLiteral("f"));
        xml.writeAttribute(QStringLiteral("href"), toXmlText(_pdfFileName));
        xml.writeEndElement();
    }

    xml.writeStartElement(QStringLiteral("fields"));
    FieldWriter fields(xml);
    for (const auto& [name, values] : _fields)
        fields.write(name, values);
    fields.closeTo(0);
    xml.writeEndElement();

    std::optional<ReadingLimit> limit;
    if (!_annots.empty()) {
        constexpr qint64 mostNumbers = 30'000'000; // they take several hundred megabytes of memory
        limit.emplace(*_annots.front().annot.obj().document(), mostNumbers);
        std::vector<Annot> annots;
        for (const PlacedAnnot& placed : _annots)
            annots.push_back(placed.annot);
        xml.writeStartElement(QStringLiteral("pdf"));
        xml.writeDefaultNamespace(ownNamespace);
        const QByteArray pdf = toPdf(annots);
        constexpr qsizetype pieceSize = 3 << 18; // divisible by 3, so that only the last piece has Base64 padding
        for (qsizetype start = 0; start < pdf.size(); start += pieceSize) // in pieces, to save memory
            xml.writeCharacters(QString::fromLatin1(pdf.mid(start, pieceSize).toBase64()));
        xml.writeEndElement();
    }
    xml.writeStartElement(QStringLiteral("annots"));
    for (const PlacedAnnot& placed : _annots) {
        inner::writeXfdf(xml, placed.annot, placed.pageNumber);
        if (limit->isReached())
            throw EngineError(EngineError::Code::LimitExceeded, QStringLiteral("mostNumbers"),
                QStringLiteral("The document has too many annotations."));
    }
    xml.writeEndDocument();
    return result;
}

FDFDoc FDFDoc::fromXfdf(const QByteArray& bytes)
{
    FDFDoc result;
    AnnotReader annots;
    QXmlStreamReader xml(bytes);
    while (!xml.atEnd() && xml.readNext() != QXmlStreamReader::StartElement)
        if (xml.isDTD())
            throw FormatError(QStringLiteral("Declarations are not allowed in XFDF."));
    if (!xml.hasError() && xml.name() != u"xfdf")
        throw FormatError(QStringLiteral("This is not XFDF."));
    while (xml.readNextStartElement()) {
        if (xml.name() == u"fields") {
            readFields(
                xml, {}, [&](const QString& name, const QString& value) { result._fields[name].push_back(value); });
        } else if (xml.name() == u"pdf" && xml.namespaceUri() == ownNamespace && result._annots.empty()) {
            annots.readEmbeddedPdf(QByteArray::fromBase64(xml.readElementText().toLatin1()));
        } else if (xml.name() == u"annots") {
            while (xml.readNextStartElement()) {
                const int pageNumber = xml.attributes().value("page").toInt() + 1;
                if (const Annot annot = annots.read(xml); annot.isValid())
                    result._annots.push_back({pageNumber, annot});
            }
        } else {
            xml.skipCurrentElement();
        }
    }
    if (xml.hasError())
        throw FormatError(QStringLiteral("Line %1: %2").arg(xml.lineNumber()).arg(xml.errorString()));
    annots.connectReplies();
    return result;
}

int FDFDoc::countAfter(int lastPage) const
{
    return int(std::ranges::count_if(_annots, [&](const PlacedAnnot& placed) { return placed.pageNumber > lastPage; }));
}

std::map<int, std::vector<Annot>> FDFDoc::mergeInto(PDFDoc& document) const
{
    const PDFDoc& source = _annots.empty() ? document : *_annots.front().annot.obj().document();
    const std::scoped_lock lock(document.mutex(), source.mutex());
    Copier copier(source, document);
    Replacements replacements;
    std::map<int, PageMerge> pages;
    std::map<int, std::vector<Annot>> added;
    for (const auto& [pageNumber, annot] : _annots) {
        if (pageNumber < 1 || pageNumber > document.pageCount())
            continue;
        PageMerge& page = pages.try_emplace(pageNumber, document.page(pageNumber), copier, replacements).first->second;
        if (const Annot copy = page.add(annot); copy.isValid())
            added[pageNumber].push_back(copy);
    }
    for (const auto& [pageNumber, page] : pages)
        page.redirectReplies();
    for (Field& field : document.fields()) {
        const auto found = _fields.find(field.name());
        if (found == _fields.end() || found->second == valuesOf(field))
            continue;
        field.setValues(found->second);
        field.refreshAppearance();
    }
    return added;
}

} // namespace rudu
