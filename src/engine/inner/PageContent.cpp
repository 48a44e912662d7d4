#include <engine/inner/PageContent.h>

namespace rudu::inner {

namespace {

// The dictionary under this key as one that belongs to nobody else, with the entries of `model`.
Obj ownDict(Obj dictionary, const char* key, const Obj& model)
{
    const Obj present = dictionary.find(key);
    if (present.isDict() && numberOf(raw(present)) == 0)
        return present;
    Obj own = dictionary.put(key, NewDict());
    for (const QByteArray& name : model.keys())
        own.put(name.constData(), model.find(name.constData()));
    return own;
}

} // namespace

QByteArray addResource(const Page& page, const char* kind, const Obj& object)
{
    const EditLock lock(*object.document());
    Obj resources = ownDict(page.obj(), "Resources", inheritedValue(page.obj(), "Resources"));
    Obj names = ownDict(resources, kind, resources.find(kind));
    QByteArray name = "Added" + QByteArray::number(numberOf(raw(object)));
    while (names.find(name.constData()) && names.find(name.constData()) != object)
        name += 'x';
    names.put(name.constData(), object);
    return name;
}

void addContent(const Page& page, const QByteArray& content, Layer layer)
{
    PDFDoc& document = *page.obj().document();
    const EditLock lock(document);
    const Obj old = page.obj().find("Contents");
    std::vector<Obj> parts;
    if (old.isStream())
        parts.push_back(old);
    for (int i = 0, count = old.size(); i < count; ++i)
        parts.push_back(old.at(i));

    // Whatever the page's own content does to the graphics state stays between these two.
    if (Access::state(document).enclosedPages.insert(numberOf(raw(page))).second && !parts.empty()) {
        parts.insert(parts.begin(), document.createStream("q\n"));
        parts.push_back(document.createStream("\nQ\n"));
    }
    const Obj added = document.createStream("\nq\n" + content + "\nQ\n");
    parts.insert(layer == Layer::Above ? parts.end() : parts.begin(), added);

    Obj contents = page.obj().put("Contents", NewArray());
    for (const Obj& part : parts)
        contents.append(part);
    contentChanged(page);
}

} // namespace rudu::inner
