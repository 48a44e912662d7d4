#include <engine/inner/BrokenPictures.h>

#include <engine/inner/Document.h>

#include <set>

namespace rudu::inner {

namespace {

using ImageHold = std::unique_ptr<fz_image, Drop<fz_drop_image>>;

ImageHold createInvisible()
{
    const PixmapHold pixel(call([](fz_context* context) {
        fz_pixmap* const made = fz_new_pixmap(context, fz_device_rgb(context), 1, 1, nullptr, 1);
        fz_clear_pixmap(context, made);
        return made;
    }));
    return ImageHold(
        call([&](fz_context* context) { return fz_new_image_from_pixmap(context, pixel.get(), nullptr); }));
}

class Search {
public:
    explicit Search(const PDFDoc& document) : _pdf(Access::pdf(document)) { }

    int coveredCount() const { return _coveredCount; }

    void visit(const Obj& resources, int depth = 0)
    {
        const Obj objects = resources.find("XObject");
        for (const QByteArray& name : objects.keys()) {
            const Obj object = objects.find(name.constData());
            if (depth > deepestObject || !_seen.insert(numberOf(raw(object))).second)
                continue;
            if (object.find("Subtype").asName() == QByteArray("Form"))
                visit(object.find("Resources"), depth + 1);
            else if (!isReadable(object))
                cover(object);
        }
    }

private:
    bool isReadable(const Obj& picture) const
    {
        try {
            const ImageHold image(
                call([&](fz_context* context) { return pdf_load_image(context, _pdf, raw(picture)); }));
            return true;
        } catch (const EngineError&) {
            return false;
        }
    }

    // `pdf_load_image` returns the image in the store, if there is one, and does not read the object.
    void cover(const Obj& picture)
    {
        const ImageHold invisible = createInvisible();
        call([&](fz_context* context) { pdf_store_item(context, raw(picture), invisible.get(), 1); });
        ++_coveredCount;
    }

    pdf_document* _pdf;
    std::set<int> _seen;
    int _coveredCount = 0;
};

} // namespace

bool coverBrokenPictures(const Page& page)
{
    const ReadLock lock(*page.obj().document());
    Search search(*page.obj().document());
    search.visit(inheritedValue(page.obj(), "Resources"));
    return search.coveredCount() > 0;
}

} // namespace rudu::inner
