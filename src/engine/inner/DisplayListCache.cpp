#include <engine/inner/DisplayListCache.h>

#include <engine/inner/AppearanceSynthesis.h>
#include <engine/inner/Document.h>
#include <engine/inner/GuardedDevice.h>
#include <engine/inner/LoadedPage.h>
#include <engine/inner/PrintColors.h>
#include <engine/inner/ScratchPage.h>
#include <engine/inner/UnreadableImages.h>
#include <geometry/Polygon2D.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <numeric>

namespace rudu::inner {

namespace {

// Enough for the pages in the view, the pages before and after them, and some thumbnails.
constexpr std::size_t maxDisplayLists = 24;
constexpr qint64 maxBytes = 1'000'000'000;
// Above this size, the least recently used lists are evicted, except those of `minDisplayLists` pages. These pages may
// all be visible: with a smaller cache, they would evict each other, and be recorded again for each tile.
constexpr qint64 maxKeptBytes = 100'000'000;
constexpr std::size_t minDisplayLists = 4;

class DisplayListRecorder {
public:
    DisplayListRecorder()
        : _list(call([](fz_context* context) { return fz_new_display_list(context, fz_infinite_rect); }),
              Drop<fz_drop_display_list>()),
          _device(call([&](fz_context* context) { return fz_new_list_device(context, _list.get()); }))
    {
    }

    fz_device& device() { return *_device; }
    DisplayListPtr finish()
    {
        call([&](fz_context* context) { fz_close_device(context, _device.get()); });
        return _list;
    }

private:
    DisplayListPtr _list;
    DevicePtr _device;
};

// Returns nothing if it was canceled. Sets `isIncomplete` if the rest of the content could not be read.
std::optional<DrawingCost> runContent(const LoadedPage& page, fz_device& device, Cancel& cancel, bool& isIncomplete)
{
    const fz_matrix transform = page.toPageSpace();
    return runGuarded(device, cancel, [&](fz_context*, fz_device* guarded) {
        try {
            call([&](fz_context* context) {
                pdf_run_page_contents(context, page.get(), guarded, transform, cancel.cookie());
            });
        } catch (const EngineError&) {
            isIncomplete = true;
            throw;
        }
    });
}

bool recordContent(PageDisplayList& displayList, const Page& page, const LoadedPage& loaded, Cancel& cancel)
{
    std::optional<DisplayListRecorder> recorder(std::in_place);
    bool isIncomplete = false;
    std::optional<DrawingCost> cost = runContent(loaded, recorder->device(), cancel, isIncomplete);
    if (cost && isIncomplete && replaceUnreadableImages(page)) {
        recorder.emplace();
        cost = runContent(loaded, recorder->device(), cancel, isIncomplete);
    }
    if (!cost)
        return false;
    displayList.content = recorder->finish();
    displayList.contentBytes = cost->calls * bytesPerCall + cost->imageBytes;
    constexpr int denseCalls = 10'000;
    if (cost->calls >= denseCalls) {
        displayList.denseContent = std::make_shared<DenseContent>(displayList.content, page.cropBox().height());
        displayList.contentBytes *= 3; // each element is also in the lists of two rows
    }
    return true;
}

bool drawAnnotation(pdf_annot* annot, fz_matrix transform, fz_device& device, Cancel& cancel)
{
    const auto calls = runGuarded(device, cancel, [&](fz_context* context, fz_device* guarded) {
        pdf_run_annot(context, annot, guarded, transform, cancel.cookie());
    });
    return calls.has_value();
}

// Draws the border of a link, which has no appearance stream.
void drawLinkBorder(const Annot& link, fz_device& device)
{
    const Obj entries = link.obj();
    const bool isColorless = entries.find("C").isArray() && !link.color();
    const double width = link.borderWidth();
    const Rectangle2D box = link.bounds();
    if (link.isHidden() || isColorless || width <= 0 || !box.hasDimensions())
        return;
    const std::vector<double> dashes = link.borderDashes();
    const std::unique_ptr<fz_stroke_state, Drop<fz_drop_stroke_state>> stroke(call([&](fz_context* context) {
        constexpr std::size_t maxDashes = 32;
        const int count = int(std::min(dashes.size(), maxDashes));
        fz_stroke_state* const state = fz_new_stroke_state_with_dash_len(context, count);
        state->linewidth = float(width);
        state->dash_len = count;
        for (int i = 0; i < count; ++i)
            state->dash_list[i] = float(std::clamp(dashes[std::size_t(i)], 0.0, 1000.0));
        return state;
    }));
    const std::unique_ptr<fz_path, Drop<fz_drop_path>> path(call(fz_new_path));
    const bool isUnderline = entries.find("BS").find("S").asName() == QByteArray("U");
    const Color color = link.color().value_or(Color());
    const float components[] = {float(color.red), float(color.green), float(color.blue)};
    call([&](fz_context* context) {
        if (isUnderline) {
            fz_moveto(context, path.get(), float(box.minX()), float(box.minY()));
            fz_lineto(context, path.get(), float(box.maxX()), float(box.minY()));
        } else {
            fz_rectto(context, path.get(), float(box.minX()), float(box.minY()), float(box.maxX()), float(box.maxY()));
        }
        fz_stroke_path(context, &device, path.get(), stroke.get(), fz_identity, fz_device_rgb(context), components, 1,
            fz_default_color_params);
    });
}

bool isFillable(const Annot& annot)
{
    const Field field = annot.field();
    return field.type() > FieldType::PushButton && !field.has(FieldFlag::ReadOnly) && !field.isSigned()
        && !annot.isHidden();
}

// Records the annotations of a page in z-order, so that ink over a form field stays over it. MuPDF has separate lists
// for form fields, links and other annotations.
class LayerRecorder {
public:
    LayerRecorder(const Page& page, const LoadedPage& loaded, bool isForPrinting, Cancel& cancel)
        : _page(page), _loaded(loaded), _isForPrinting(isForPrinting), _cancel(cancel)
    {
    }

    // Returns false if it was canceled.
    bool run(pdf_annot* annotation, pdf_annot* field)
    {
        const auto isAt = [](pdf_annot* next, const Annot& annot) {
            return next && call([&](fz_context* context) { return pdf_annot_obj(context, next); }) == raw(annot.obj());
        };
        for (const Annot& annot : _page.annots()) {
            if (isAt(annotation, annot)) {
                if (!add(annotation, annot, false))
                    return false;
                annotation = call([&](fz_context* context) { return pdf_next_annot(context, annotation); });
            } else if (isAt(field, annot)) {
                if (!add(field, annot, true))
                    return false;
                field = call([&](fz_context* context) { return pdf_next_widget(context, field); });
            } else if (annot.type() == AnnotType::Link && (!_isForPrinting || annot.isPrinted())) {
                drawLinkBorder(annot, deviceFor(false));
            } else if (annot.isValid() && annot.type() != AnnotType::Popup && !annot.appearance()) {
                // Annotations without an appearance are not in MuPDF's lists, because `AppearanceSynthesisGuard` hides
                // them.
                if (!add(nullptr, annot, annot.type() == AnnotType::Widget))
                    return false;
            }
        }
        return true;
    }

    std::vector<PageDisplayList::Layer> finish()
    {
        closeLayer();
        return std::move(_layers);
    }

private:
    // Whether MuPDF draws a flag as a placeholder if the annotation has no appearance. This is the case for signature
    // fields.
    static bool isSignatureFlag(const Annot& annot)
    {
        return annot.type() == AnnotType::Widget && annot.field().type() == FieldType::Signature;
    }

    // Notes and marked text in a signature field are no signature.
    static bool mayBeSignature(const Annot& annot)
    {
        constexpr std::array others{
            AnnotType::Text, AnnotType::Highlight, AnnotType::Underline, AnnotType::Squiggly, AnnotType::StrikeOut};
        return annot.isMarkup() && !annot.isHidden() && std::ranges::find(others, annot.type()) == others.end();
    }

    // Whether to omit the flag of a signature field: on paper, and if there is another annotation in the field, such as
    // a handwritten signature.
    bool isFlagHidden(const Annot& annot)
    {
        if (!isSignatureFlag(annot))
            return false;
        constexpr int maxFlags = 500; // limits the memory, because each flag has its own font
        if (_isForPrinting || ++_flagCount > maxFlags)
            return true;
        if (!_annotCenters) {
            _annotCenters.emplace();
            for (const Annot& other : _page.annots())
                if (mayBeSignature(other))
                    _annotCenters->push_back(other.bounds().center());
        }
        return std::ranges::any_of(
            *_annotCenters, [&](const Point2D& center) { return annot.bounds().contains(center); });
    }

    void closeLayer()
    {
        if (_openLayer)
            _layers.push_back(
                {std::exchange(_openLayer, nullptr)->finish(), _isFieldLayer, std::exchange(_fillable, {})});
    }

    fz_device& deviceFor(bool isField)
    {
        if (_isFieldLayer != isField)
            closeLayer();
        _isFieldLayer = isField;
        if (!_openLayer)
            _openLayer = std::make_unique<DisplayListRecorder>();
        return _openLayer->device();
    }

    bool add(pdf_annot* loadedAnnot, const Annot& annot, bool isField)
    {
        if (_isForPrinting && !annot.isPrinted())
            return true;
        fz_matrix noRotateTransform = toMuPdf(annot.noRotateTransform(_page.rotation()));
        // Temporarily changes the annotation flags (/F). Otherwise, MuPDF would not print annotations that are only
        // hidden on the screen. The NoRotate flag is removed, because `noRotateTransform` already keeps annotations
        // upright, including sticky notes without the flag.
        const int flags = annot.obj().find("F").asInt().value_or(0);
        const int temporaryFlags = (_isForPrinting && annot.isHidden() ? printFlag : flags) & ~noRotateFlag;
        std::optional<TemporaryEntry> flagsEntry;
        if (temporaryFlags != flags)
            flagsEntry.emplace(annot.obj(), "F", makeObject(*_page.obj().document(), temporaryFlags).get());
        // Replaces a missing /Rect, because MuPDF would use the whole page.
        std::optional<TemporaryEntry> rectEntry;
        if (!annot.obj().find("Rect").isArray())
            rectEntry.emplace(annot.obj(), "Rect", makeObject(*_page.obj().document(), Rectangle2D()).get());
        std::optional<TemporaryEntry> resourcesEntry;
        if (isField && isToggle(annot.field().type()))
            if (const ObjPtr resources = resourcesWithCheckMarkFont(annot.appearance()))
                resourcesEntry.emplace(annot.appearance(), "Resources", resources.get());
        fz_device& device = deviceFor(isField);
        if (isField && isFillable(annot))
            _fillable.push_back(call(
                [&](fz_context* context) { return pdf_dict_get_rect(context, raw(annot.obj()), PDF_NAME(Rect)); }));
        if (loadedAnnot && !needsGeneratedAppearance(annot))
            return drawAnnotation(loadedAnnot, fz_concat(_loaded.toPageSpace(), noRotateTransform), device, _cancel);
        if (isFlagHidden(annot))
            return true;
        if (isSignatureFlag(annot)) { // MuPDF ignores the rotation of the field
            const int quarters = annot.obj().find("MK").find("R").asInt().value_or(0) / 90 % 4;
            const Rectangle2D box = annot.bounds();
            const Matrix2D rotation = Matrix2D::createRotation(Angle::fromDegrees(90.0 * quarters), box.center());
            const Rectangle2D upright = box.transform(rotation).bounds();
            rectEntry.emplace(annot.obj(), "Rect", makeObject(*_page.obj().document(), upright).get());
            noRotateTransform = fz_concat(toMuPdf(rotation), noRotateTransform);
        }
        std::optional<TemporaryEntry> valueEntry;
        if (const Field field = annot.field(); field.has(FieldFlag::Password))
            valueEntry.emplace(annot.obj(), "V", makeObject(*_page.obj().document(), field.text()).get());
        try {
            const Annot annotCopy = _scratch.drawCopy(annot);
            const ReadLock lock(*annotCopy.obj().document());
            const LoadedPage loaded(_scratch.page());
            pdf_annot* const drawn = call([&](fz_context* context) {
                pdf_annot* const annotation = pdf_first_annot(context, loaded.get());
                return annotation ? annotation : pdf_first_widget(context, loaded.get());
            });
            return !drawn || drawAnnotation(drawn, fz_concat(loaded.toPageSpace(), noRotateTransform), device, _cancel);
        } catch (const EngineError&) { // a damaged annotation must not prevent the page from being shown
            return true;
        }
    }

    const Page& _page;
    const LoadedPage& _loaded;
    const bool _isForPrinting;
    Cancel& _cancel;
    // Centers of annotations that may be in a signature field. Filled on first use.
    std::optional<std::vector<Point2D>> _annotCenters;
    std::vector<PageDisplayList::Layer> _layers;
    std::unique_ptr<DisplayListRecorder> _openLayer;
    bool _isFieldLayer = false;
    int _flagCount = 0;
    std::vector<fz_rect> _fillable; // rectangles of the fillable fields in the open layer
    ScratchPage _scratch;
};

// Waits for the document's mutex, but gives up if `cancel` is set.
std::unique_lock<std::recursive_timed_mutex> lockUnlessCanceled(const PDFDoc& document, const Cancel& cancel)
{
    std::unique_lock lock(document.mutex(), std::defer_lock);
    while (!lock.try_lock_for(std::chrono::milliseconds(5)) && !cancel.isSet()) { }
    return lock;
}

// Records the content and annotations of a page. Reuses the content of `older` if it has not changed since.
PageDisplayListPtr recordPage(const Page& page, const PageDisplayList* older, bool isForPrinting, Cancel& cancel)
{
    const PDFDoc& document = *page.obj().document();
    const LoadedPage loaded(page);
    cancel.resetTokens(); // drops the count of the previous page
    auto displayList = std::make_shared<PageDisplayList>();
    displayList->pageNumber = numberOf(raw(page));
    displayList->revision = Access::state(document).revision;
    displayList->contentRevision = contentRevision(page);

    if (older && older->contentRevision == displayList->contentRevision) {
        displayList->content = older->content;
        displayList->denseContent = older->denseContent;
        displayList->contentBytes = older->contentBytes;
    } else if (!recordContent(*displayList, page, loaded, cancel)) {
        return nullptr;
    }

    const auto [annotation, field] =
        std::pair(call([&](fz_context* context) { return pdf_first_annot(context, loaded.get()); }),
            call([&](fz_context* context) { return pdf_first_widget(context, loaded.get()); }));
    LayerRecorder layers(page, loaded, isForPrinting, cancel);
    if (!layers.run(annotation, field))
        return nullptr;
    displayList->layers = layers.finish();
    call(dropUnusedRgbImages);
    return displayList;
}

} // namespace

PageDisplayListPtr DisplayListCache::forPage(const Page& page, bool keep, Cancel& cancel)
{
    const PDFDoc& document = *page.obj().document();
    const State& state = Access::state(document);
    const int number = numberOf(raw(page));
    // Looks for the list without locking the document, so that known pages can be drawn while it is being saved.
    PageDisplayListPtr known = find(number);
    if (known && known->revision == state.revision)
        return known;

    const auto wait = lockUnlessCanceled(document, cancel);
    if (!wait)
        return nullptr;
    const ReadLock lock(document);
    known = find(number); // another thread may have recorded it meanwhile
    if (known && known->revision == state.revision)
        return known;
    PageDisplayListPtr made = recordPage(page, known.get(), false, cancel);
    // Lists above this size take seconds to record, so they are kept anyway, but not instead of others.
    if (made && (keep || known || made->contentBytes > maxKeptBytes))
        store(made, keep || known);
    return made;
}

PageDisplayListPtr DisplayListCache::forPrinting(const Page& page, Cancel& cancel)
{
    const PDFDoc& document = *page.obj().document();
    const auto wait = lockUnlessCanceled(document, cancel);
    if (!wait)
        return nullptr;
    const ReadLock lock(document);
    return recordPage(page, find(numberOf(raw(page))).get(), true, cancel);
}

void DisplayListCache::refresh(const PDFDoc& document)
{
    std::vector<PageDisplayListPtr> displayLists;
    {
        const std::lock_guard lock(_mutex);
        displayLists = _displayLists;
    }
    Cancel never;
    for (const PageDisplayListPtr& known : displayLists) {
        const Page page(Access::adopt(document, call([&](fz_context* context) {
            return pdf_new_indirect(context, Access::pdf(document), known->pageNumber, 0);
        })));
        if (page.number() > 0)
            forPage(page, true, never);
    }
}

void DisplayListCache::clear()
{
    std::vector<PageDisplayListPtr> displayLists; // destroyed after unlocking the mutex
    const std::lock_guard lock(_mutex);
    displayLists.swap(_displayLists);
}

PageDisplayListPtr DisplayListCache::find(int pageNumber)
{
    const std::lock_guard lock(_mutex);
    const auto found = std::ranges::find(_displayLists, pageNumber, &PageDisplayList::pageNumber);
    if (found == _displayLists.end())
        return nullptr;
    std::rotate(found, found + 1, _displayLists.end());
    return _displayLists.back();
}

void DisplayListCache::store(const PageDisplayListPtr& displayList, bool isRecent)
{
    const std::lock_guard lock(_mutex);
    std::erase_if(
        _displayLists, [&](const PageDisplayListPtr& other) { return other->pageNumber == displayList->pageNumber; });
    _displayLists.insert(isRecent ? _displayLists.end() : _displayLists.begin(), displayList);
    const auto bytes = [&] {
        return std::accumulate(_displayLists.begin(), _displayLists.end(), qint64(0),
            [](qint64 sum, const PageDisplayListPtr& other) { return sum + other->contentBytes; });
    };
    while (_displayLists.size() > maxDisplayLists || (_displayLists.size() > minDisplayLists && bytes() > maxKeptBytes)
        || (_displayLists.size() > 1 && bytes() > maxBytes))
        _displayLists.erase(_displayLists.begin());
}

} // namespace rudu::inner
