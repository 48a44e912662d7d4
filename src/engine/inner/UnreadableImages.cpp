#include <engine/inner/UnreadableImages.h>

#include <engine/inner/Document.h>

#include <set>

namespace rudu::inner {

namespace {

using ImagePtr = std::unique_ptr<fz_image, Drop<fz_drop_image>>;

ImagePtr createTransparentImage()
{
    const PixmapPtr pixel(call([](fz_context* context) {
        fz_pixmap* const made = fz_new_pixmap(context, fz_device_rgb(context), 1, 1, nullptr, 1);
        fz_clear_pixmap(context, made);
        return made;
    }));
    return ImagePtr(call([&](fz_context* context) { return fz_new_image_from_pixmap(context, pixel.get(), nullptr); }));
}

class ImageReplacer {
public:
    explicit ImageReplacer(const PDFDoc& document) : _pdf(Access::pdf(document)) { }

    int replacedCount() const { return _replacedCount; }

    void visit(const Obj& resources, int depth = 0)
    {
        const Obj objects = resources.find("XObject");
        for (const QByteArray& name : objects.keys()) {
            const Obj object = objects.find(name.constData());
            if (depth > maxObjectDepth || !_seen.insert(object.number()).second)
                continue;
            if (object.find("Subtype").asName() == QByteArray("Form"))
                visit(object.find("Resources"), depth + 1);
            else if (!isReadable(object))
                replace(object);
        }
    }

private:
    bool isReadable(const Obj& imageObject) const
    {
        try {
            const ImagePtr image(
                call([&](fz_context* context) { return pdf_load_image(context, _pdf, raw(imageObject)); }));
            return true;
        } catch (const EngineError&) {
            return false;
        }
    }

    // Puts a transparent image into the store. `pdf_load_image` then returns it without reading the object.
    void replace(const Obj& imageObject)
    {
        const ImagePtr transparent = createTransparentImage();
        call([&](fz_context* context) { pdf_store_item(context, raw(imageObject), transparent.get(), 1); });
        ++_replacedCount;
    }

    pdf_document* _pdf;
    std::set<int> _seen;
    int _replacedCount = 0;
};

} // namespace

bool replaceUnreadableImages(const Page& page)
{
    const ReadLock lock(*page.obj().document());
    ImageReplacer replacer(*page.obj().document());
    replacer.visit(inheritedValue(page.obj(), "Resources"));
    return replacer.replacedCount() > 0;
}

} // namespace rudu::inner
