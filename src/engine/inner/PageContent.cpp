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

// What the content does to the stack of graphics states.
struct Balance {
    int missing = 0; // how many it takes that it did not put there
    int open = 0; // how many it leaves behind
};

Balance balanceOf(const Page& page)
{
    struct Counter {
        pdf_processor base;
        Balance balance;
    };
    static const auto balance = [](pdf_processor* processor) -> Balance& {
        return reinterpret_cast<Counter*>(processor)->balance;
    };
    const std::unique_ptr<pdf_processor, Drop<pdf_drop_processor>> counter(call(
        [](fz_context* context) { return static_cast<pdf_processor*>(pdf_new_processor(context, sizeof(Counter))); }));
    counter->op_q = [](fz_context*, pdf_processor* processor) { ++balance(processor).open; };
    counter->op_Q = [](fz_context*, pdf_processor* processor) {
        Balance& counted = balance(processor);
        if (counted.open > 0)
            --counted.open;
        else
            ++counted.missing;
    };
    const Obj contents = page.obj().find("Contents");
    const Obj resources = inheritedValue(page.obj(), "Resources");
    try {
        read(*page.obj().document(), [&](fz_context* context, pdf_document* pdf) {
            pdf_process_contents(context, counter.get(), pdf, raw(resources), raw(contents), nullptr);
        });
    } catch (const EngineError&) {
        // Nobody reads further than this.
    }
    return balance(counter.get());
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
        const auto [missing, open] = balanceOf(page);
        parts.insert(parts.begin(), document.createStream(QByteArray("q\n").repeated(1 + missing)));
        parts.push_back(document.createStream("\n" + QByteArray("Q\n").repeated(1 + missing + open)));
    }
    const Obj added = document.createStream("\nq\n" + content + "\nQ\n");
    parts.insert(layer == Layer::Above ? parts.end() : parts.begin(), added);

    Obj contents = page.obj().put("Contents", NewArray());
    for (const Obj& part : parts)
        contents.append(part);
    contentChanged(page);
}

} // namespace rudu::inner
