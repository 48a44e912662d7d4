#include <engine/inner/PageRecords.h>

#include <engine/inner/BrokenPictures.h>
#include <engine/inner/Document.h>
#include <engine/inner/GuardedDevice.h>
#include <engine/inner/LoadedPage.h>
#include <engine/inner/MadeAppearance.h>
#include <engine/inner/PrintColors.h>
#include <engine/inner/ScratchPage.h>
#include <geometry/Polygon2D.h>

#include <algorithm>
#include <chrono>
#include <numeric>

namespace rudu::inner {

namespace {

// Enough for the pages in the view, the pages before and after them, and some thumbnails.
constexpr std::size_t maxRecords = 24;
constexpr qint64 maxBytes = 1'000'000'000;
// Above this size, only `minRecords` pages are kept. They may all be visible at the same time. If they replaced each
// other in the cache, they would be recorded again for each tile.
constexpr qint64 maxKeptBytes = 100'000'000;
constexpr std::size_t minRecords = 4;

class Recorder {
public:
    Recorder()
        : _list(call([](fz_context* context) { return fz_new_display_list(context, fz_infinite_rect); }),
              Drop<fz_drop_display_list>()),
          _device(call([&](fz_context* context) { return fz_new_list_device(context, _list.get()); }))
    {
    }

    fz_device& device() { return *_device; }
    ListHold finish()
    {
        call([&](fz_context* context) { fz_close_device(context, _device.get()); });
        return _list;
    }

private:
    ListHold _list;
    DeviceHold _device;
};

// Returns nothing if it was canceled. Sets `isCut` if the rest of the content could not be read.
std::optional<Effort> runContent(const LoadedPage& page, fz_device& device, Cancel& cancel, bool& isCut)
{
    const fz_matrix transform = page.toPageSpace();
    return runGuarded(device, cancel, [&](fz_context*, fz_device* guarded) {
        try {
            call([&](fz_context* context) {
                pdf_run_page_contents(context, page.get(), guarded, transform, cancel.cookie());
            });
        } catch (const EngineError&) {
            isCut = true;
            throw;
        }
    });
}

bool recordContent(PageRecord& record, const Page& page, const LoadedPage& loaded, Cancel& cancel)
{
    std::optional<Recorder> recorder(std::in_place);
    bool isCut = false;
    std::optional<Effort> effort = runContent(loaded, recorder->device(), cancel, isCut);
    if (effort && isCut && coverBrokenPictures(page)) {
        recorder.emplace();
        effort = runContent(loaded, recorder->device(), cancel, isCut);
    }
    if (!effort)
        return false;
    record.content = recorder->finish();
    record.contentBytes = effort->calls * bytesOfACall + effort->pictureBytes;
    constexpr int denseCalls = 10'000;
    if (effort->calls >= denseCalls) {
        record.denseContent = std::make_shared<DenseContent>(record.content, page.cropBox().height());
        record.contentBytes *= 3; // the lists of the rows contain each element twice
    }
    return true;
}

bool paint(pdf_annot* annot, fz_matrix transform, fz_device& device, Cancel& cancel)
{
    const auto calls = runGuarded(device, cancel, [&](fz_context* context, fz_device* guarded) {
        pdf_run_annot(context, annot, guarded, transform, cancel.cookie());
    });
    return calls.has_value();
}

// Draws the border of a link, which has no appearance stream.
void paintFrame(const Annot& link, fz_device& device)
{
    const Obj entries = link.obj();
    const bool isColorless = entries.find("C").isArray() && !link.color();
    const double width = link.borderWidth();
    const Rectangle2D box = link.bounds();
    if (link.isHidden() || isColorless || width <= 0 || !box.hasDimensions())
        return;
    const std::vector<double> dashes = link.borderDashes();
    const std::unique_ptr<fz_stroke_state, Drop<fz_drop_stroke_state>> stroke(call([&](fz_context* context) {
        constexpr std::size_t mostDashes = 32;
        const int count = int(std::min(dashes.size(), mostDashes));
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
    return field.type() > FieldType::PushButton && !field.has(FieldFlag::ReadOnly) && !annot.isHidden();
}

// Records the annotations of a page in z-order, so that ink over a form field stays over it. MuPDF has separate lists
// for form fields, links and other annotations.
class LayerRecorder {
public:
    LayerRecorder(const Page& page, const LoadedPage& loaded, bool isForPaper, Cancel& cancel)
        : _page(page), _loaded(loaded), _isForPaper(isForPaper), _cancel(cancel)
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
            } else if (annot.type() == AnnotType::Link && (!_isForPaper || annot.isPrinted())) {
                paintFrame(annot, deviceFor(false));
            } else if (annot.isValid() && annot.type() != AnnotType::Popup && !annot.appearance()) {
                if (!add(nullptr, annot, annot.type() == AnnotType::Widget)) // not in MuPDF's lists of annotations
                    return false;
            }
        }
        return true;
    }

    std::vector<PageRecord::Layer> finish()
    {
        closeLayer();
        return std::move(_layers);
    }

private:
    // MuPDF draws a flag in signature fields without a signature.
    static bool isFlag(const Annot& annot)
    {
        return annot.type() == AnnotType::Widget && annot.field().type() == FieldType::Signature;
    }

    // Whether to omit the flag: on paper, and if there is another annotation in the field, such as a handwritten
    // signature.
    bool isIdleFlag(const Annot& annot)
    {
        if (!isFlag(annot))
            return false;
        constexpr int mostFlags = 500; // limits the memory, because each flag has its own font
        if (_isForPaper || ++_flagCount > mostFlags)
            return true;
        if (!_marks) {
            _marks.emplace();
            for (const Annot& other : _page.annots())
                if (other.isMarkup() && !other.isHidden())
                    _marks->push_back(other.bounds().center());
        }
        return std::ranges::any_of(*_marks, [&](const Point2D& mark) { return annot.bounds().contains(mark); });
    }

    void closeLayer()
    {
        if (_open)
            _layers.push_back(
                {std::exchange(_open, nullptr)->finish(), _isOpenForFields, std::exchange(_fillable, {})});
    }

    fz_device& deviceFor(bool isField)
    {
        if (_isOpenForFields != isField)
            closeLayer();
        _isOpenForFields = isField;
        if (!_open)
            _open = std::make_unique<Recorder>();
        return _open->device();
    }

    bool add(pdf_annot* shown, const Annot& annot, bool isField)
    {
        if (_isForPaper && !annot.isPrinted())
            return true;
        fz_matrix turn = toMuPdf(annot.uprightTurn(_page.rotation()));
        // Adapts the flags for MuPDF, which always draws annotations as for the screen, and keeps notes upright only if
        // their flags require it. `turn` keeps them upright instead.
        const int flags = annot.obj().find("F").asInt().value_or(0);
        const int lentFlags = (_isForPaper && annot.isHidden() ? printFlag : flags) & ~uprightFlag;
        std::optional<LentEntry> lent;
        if (lentFlags != flags)
            lent.emplace(annot.obj(), "F", makeObject(*_page.obj().document(), lentFlags).get());
        std::optional<LentEntry> place; // MuPDF uses the whole page if /Rect is missing
        if (!annot.obj().find("Rect").isArray())
            place.emplace(annot.obj(), "Rect", makeObject(*_page.obj().document(), Rectangle2D()).get());
        std::optional<LentEntry> tick;
        if (isField && isSwitch(annot.field().type()))
            if (const ObjHold resources = resourcesWithTick(annot.appearance()))
                tick.emplace(annot.appearance(), "Resources", resources.get());
        fz_device& device = deviceFor(isField);
        if (isField && isFillable(annot))
            _fillable.push_back(call(
                [&](fz_context* context) { return pdf_dict_get_rect(context, raw(annot.obj()), PDF_NAME(Rect)); }));
        if (shown && !isLeftToReader(annot))
            return paint(shown, fz_concat(_loaded.toPageSpace(), turn), device, _cancel);
        if (isIdleFlag(annot))
            return true;
        if (isFlag(annot)) { // MuPDF ignores the rotation of the field
            const int quarters = annot.obj().find("MK").find("R").asInt().value_or(0) / 90 % 4;
            const Rectangle2D box = annot.bounds();
            const Matrix2D rotation = Matrix2D::createRotation(Angle::fromDegrees(90.0 * quarters), box.center());
            const Rectangle2D upright = box.transform(rotation).bounds();
            place.emplace(annot.obj(), "Rect", makeObject(*_page.obj().document(), upright).get());
            turn = fz_concat(toMuPdf(rotation), turn);
        }
        std::optional<LentEntry> secret;
        if (const Field field = annot.field(); field.has(FieldFlag::Password))
            secret.emplace(annot.obj(), "V", makeObject(*_page.obj().document(), field.text()).get());
        try {
            const Annot twin = _scratch.drawCopy(annot);
            const ReadLock lock(*twin.obj().document());
            const LoadedPage loaded(_scratch.page());
            pdf_annot* const drawn = call([&](fz_context* context) {
                pdf_annot* const annotation = pdf_first_annot(context, loaded.get());
                return annotation ? annotation : pdf_first_widget(context, loaded.get());
            });
            return !drawn || paint(drawn, fz_concat(loaded.toPageSpace(), turn), device, _cancel);
        } catch (const EngineError&) { // a damaged annotation must not prevent the page from being shown
            return true;
        }
    }

    const Page& _page;
    const LoadedPage& _loaded;
    const bool _isForPaper;
    Cancel& _cancel;
    std::optional<std::vector<Point2D>> _marks; // centers of annotations that may be in a field; filled on first use
    std::vector<PageRecord::Layer> _layers;
    std::unique_ptr<Recorder> _open;
    bool _isOpenForFields = false;
    int _flagCount = 0;
    std::vector<fz_rect> _fillable; // fields in the open layer
    ScratchPage _scratch;
};

// Waits for the document's mutex, but gives up if `cancel` is set.
std::unique_lock<std::recursive_timed_mutex> lockUnlessCanceled(const PDFDoc& document, const Cancel& cancel)
{
    std::unique_lock lock(document.mutex(), std::defer_lock);
    while (!lock.try_lock_for(std::chrono::milliseconds(5)) && !cancel.isSet()) { }
    return lock;
}

// Reuses the content of the older record if it has not changed since.
RecordHold record(const Page& page, const PageRecord* older, bool isForPaper, Cancel& cancel)
{
    const PDFDoc& document = *page.obj().document();
    const LoadedPage loaded(page);
    cancel.forgetWords(); // counted for another page
    auto record = std::make_shared<PageRecord>();
    record->pageNumber = numberOf(raw(page));
    record->revision = Access::state(document).revision;
    record->contentRevision = contentRevision(page);

    if (older && older->contentRevision == record->contentRevision) {
        record->content = older->content;
        record->denseContent = older->denseContent;
        record->contentBytes = older->contentBytes;
    } else if (!recordContent(*record, page, loaded, cancel)) {
        return nullptr;
    }

    const auto [annotation, field] =
        std::pair(call([&](fz_context* context) { return pdf_first_annot(context, loaded.get()); }),
            call([&](fz_context* context) { return pdf_first_widget(context, loaded.get()); }));
    LayerRecorder layers(page, loaded, isForPaper, cancel);
    if (!layers.run(annotation, field))
        return nullptr;
    record->layers = layers.finish();
    call(forgetUnusedLight);
    return record;
}

} // namespace

RecordHold PageRecords::recordOf(const Page& page, bool keep, Cancel& cancel)
{
    const PDFDoc& document = *page.obj().document();
    const State& state = Access::state(document);
    const int number = numberOf(raw(page));
    // Looks for the record without locking the document, so that known pages can be drawn while it is being saved.
    RecordHold known = find(number);
    if (known && known->revision == state.revision)
        return known;

    const auto wait = lockUnlessCanceled(document, cancel);
    if (!wait)
        return nullptr;
    const ReadLock lock(document);
    known = find(number); // another thread may have recorded it meanwhile
    if (known && known->revision == state.revision)
        return known;
    RecordHold made = record(page, known.get(), false, cancel);
    if (made && (keep || known))
        store(made);
    return made;
}

RecordHold PageRecords::recordForPaper(const Page& page, Cancel& cancel)
{
    const PDFDoc& document = *page.obj().document();
    const auto wait = lockUnlessCanceled(document, cancel);
    if (!wait)
        return nullptr;
    const ReadLock lock(document);
    return record(page, find(numberOf(raw(page))).get(), true, cancel);
}

void PageRecords::refresh(const PDFDoc& document)
{
    std::vector<RecordHold> records;
    {
        const std::lock_guard lock(_mutex);
        records = _records;
    }
    Cancel never;
    for (const RecordHold& known : records) {
        const Page page(Access::adopt(document, call([&](fz_context* context) {
            return pdf_new_indirect(context, Access::pdf(document), known->pageNumber, 0);
        })));
        if (page.number() > 0)
            recordOf(page, true, never);
    }
}

void PageRecords::clear()
{
    std::vector<RecordHold> records; // destroyed without the lock
    const std::lock_guard lock(_mutex);
    records.swap(_records);
}

RecordHold PageRecords::find(int pageNumber)
{
    const std::lock_guard lock(_mutex);
    const auto found = std::ranges::find(_records, pageNumber, &PageRecord::pageNumber);
    if (found == _records.end())
        return nullptr;
    std::rotate(found, found + 1, _records.end());
    return _records.back();
}

void PageRecords::store(const RecordHold& record)
{
    const std::lock_guard lock(_mutex);
    std::erase_if(_records, [&](const RecordHold& other) { return other->pageNumber == record->pageNumber; });
    _records.push_back(record);
    const auto bytes = [&] {
        return std::accumulate(_records.begin(), _records.end(), qint64(0),
            [](qint64 sum, const RecordHold& other) { return sum + other->contentBytes; });
    };
    while (_records.size() > maxRecords || (_records.size() > minRecords && bytes() > maxKeptBytes)
        || (_records.size() > 1 && bytes() > maxBytes))
        _records.erase(_records.begin());
}

} // namespace rudu::inner
