#include <engine/inner/PageRecords.h>

#include <engine/inner/Document.h>
#include <engine/inner/GuardedDevice.h>
#include <engine/inner/LoadedPage.h>

#include <algorithm>
#include <chrono>
#include <numeric>

namespace rudu::inner {

namespace {

// About what is near the view: pages side by side, those before and after them, and some in the thumbnails.
constexpr std::size_t maxRecords = 24;

using DocumentHold = std::unique_ptr<pdf_document, Drop<pdf_drop_document>>;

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

bool recordContent(PageRecord& record, const LoadedPage& page, Cancel& cancel)
{
    Recorder recorder;
    const fz_matrix transform = page.toPageSpace();
    const auto calls = runGuarded(recorder.device(), cancel, [&](fz_context* context, fz_device* device) {
        pdf_run_page_contents(context, page.get(), device, transform, cancel.cookie());
    });
    if (!calls)
        return false;
    record.content = recorder.finish();
    record.contentCalls = *calls;
    return true;
}

bool paint(pdf_annot* annot, fz_matrix transform, fz_device& device, Cancel& cancel)
{
    const auto calls = runGuarded(device, cancel, [&](fz_context* context, fz_device* guarded) {
        pdf_run_annot(context, annot, guarded, transform, cancel.cookie());
    });
    return calls.has_value();
}

// The annotation with all that its kind inherits, but without what leads back to its page and so to the whole document.
ObjHold standaloneCopy(pdf_document* pdf, pdf_annot* annot)
{
    ObjHold copy(call([&](fz_context* context) { return pdf_copy_dict(context, pdf_annot_obj(context, annot)); }));
    call([&](fz_context* context) {
        for (const char* const key : {"FT", "Ff", "V", "DA", "Q", "MaxLen", "Opt"}) {
            pdf_obj* const name = pdf_new_name(context, key);
            pdf_obj* value = pdf_dict_get_inheritable(context, copy.get(), name);
            if (!value)
                value = pdf_dict_get(context, pdf_dict_getp(context, pdf_trailer(context, pdf), "Root/AcroForm"), name);
            if (value)
                pdf_dict_put(context, copy.get(), name, value);
            pdf_drop_obj(context, name);
        }
        for (const char* const key : {"P", "Parent", "Popup", "IRT", "AP"})
            pdf_dict_dels(context, copy.get(), key);
    });
    return copy;
}

// Other programs leave it to the reader to draw some annotations. MuPDF can, but would write the picture into the
// document. So it draws a copy, in a document of its own.
bool paintWithoutAppearance(pdf_document* pdf, pdf_annot* annot, fz_device& device, Cancel& cancel)
{
    const ObjHold copy = standaloneCopy(pdf, annot);
    const Store store;
    const UseStore use(store);
    const DocumentHold scratch(call([](fz_context* context) { return pdf_create_document(context); }));
    call([&](fz_context* context) {
        pdf_document* const target = scratch.get();
        pdf_obj* const page = pdf_add_page(context, target, fz_make_rect(0, 0, 100, 100), 0, nullptr, nullptr);
        pdf_insert_page(context, target, 0, page);
        pdf_obj* const annots = pdf_dict_put_array(context, page, PDF_NAME(Annots), 1);
        pdf_drop_obj(context, page);
        pdf_array_push_drop(context, annots, pdf_graft_object(context, target, copy.get()));
    });
    const LoadedPage page(scratch.get(), 0);
    pdf_annot* const twin = call([&](fz_context* context) {
        pdf_annot* const annotation = pdf_first_annot(context, page.get());
        pdf_annot* const drawn = annotation ? annotation : pdf_first_widget(context, page.get());
        if (drawn) {
            pdf_annot_request_resynthesis(context, drawn);
            pdf_update_annot(context, drawn);
        }
        return drawn;
    });
    return !twin || paint(twin, page.toPageSpace(), device, cancel);
}

using NextAnnot = pdf_annot* (*)(fz_context*, pdf_annot*);

ListHold recordAnnots(pdf_document* pdf, const LoadedPage& page, pdf_annot* first, NextAnnot next, Cancel& cancel)
{
    Recorder recorder;
    const fz_matrix transform = page.toPageSpace();
    for (pdf_annot* annot = first; annot; annot = call([&](fz_context* context) { return next(context, annot); })) {
        const bool isReadable =
            call([&](fz_context* context) { return pdf_is_dict(context, pdf_annot_obj(context, annot)) != 0; });
        if (!isReadable)
            continue;
        const bool hasAppearance = call([&](fz_context* context) {
            return pdf_dict_getp(context, pdf_annot_obj(context, annot), "AP/N") != nullptr;
        });
        const bool isDone = hasAppearance ? paint(annot, transform, recorder.device(), cancel)
                                          : paintWithoutAppearance(pdf, annot, recorder.device(), cancel);
        if (!isDone)
            return nullptr;
    }
    return recorder.finish();
}

// Where a reader can enter something.
std::vector<fz_rect> fillableFields(pdf_annot* firstField)
{
    std::vector<fz_rect> fields;
    const auto next = [](pdf_annot* field) {
        return call([&](fz_context* context) { return pdf_next_widget(context, field); });
    };
    for (pdf_annot* field = firstField; field; field = next(field)) {
        const bool isFillable = call([&](fz_context* context) {
            return pdf_widget_type(context, field) > PDF_WIDGET_TYPE_BUTTON
                && !(pdf_annot_field_flags(context, field) & PDF_FIELD_IS_READ_ONLY)
                && !(pdf_annot_flags(context, field) & (PDF_ANNOT_IS_HIDDEN | PDF_ANNOT_IS_NO_VIEW));
        });
        if (isFillable)
            fields.push_back(call([&](fz_context* context) {
                return pdf_dict_get_rect(context, pdf_annot_obj(context, field), PDF_NAME(Rect));
            }));
    }
    return fields;
}

// Looks up from the wait now and then.
std::unique_lock<std::recursive_timed_mutex> lockUnlessCanceled(const PDFDoc& document, const Cancel& cancel)
{
    std::unique_lock lock(document.mutex(), std::defer_lock);
    while (!lock.try_lock_for(std::chrono::milliseconds(5)) && !cancel.isSet()) { }
    return lock;
}

// Takes over from the older record what still holds.
RecordHold record(const Page& page, const PageRecord* older, Cancel& cancel)
{
    const PDFDoc& document = *page.obj().document();
    pdf_document* const pdf = Access::pdf(document);
    const LoadedPage loaded(page);
    auto record = std::make_shared<PageRecord>();
    record->pageNumber = numberOf(raw(page));
    record->revision = Access::state(document).revision;
    record->contentRevision = contentRevision(page);

    if (older && older->contentRevision == record->contentRevision) {
        record->content = older->content;
        record->contentCalls = older->contentCalls;
    } else if (!recordContent(*record, loaded, cancel)) {
        return nullptr;
    }

    const auto [annotation, field] =
        std::pair(call([&](fz_context* context) { return pdf_first_annot(context, loaded.get()); }),
            call([&](fz_context* context) { return pdf_first_widget(context, loaded.get()); }));
    record->annotations = recordAnnots(pdf, loaded, annotation, pdf_next_annot, cancel);
    if (!record->annotations)
        return nullptr;
    record->fields = recordAnnots(pdf, loaded, field, pdf_next_widget, cancel);
    if (!record->fields)
        return nullptr;
    record->fillableFields = fillableFields(field);
    return record;
}

} // namespace

RecordHold PageRecords::recordOf(const Page& page, bool keep, Cancel& cancel)
{
    const PDFDoc& document = *page.obj().document();
    const State& state = Access::state(document);
    const int number = numberOf(raw(page));
    // Without the mutex: while the document is being saved, nothing changes and all that is known can be drawn.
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
    RecordHold made = record(page, known.get(), cancel);
    if (made && (keep || known))
        store(made);
    return made;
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
    const auto calls = [&] {
        return std::accumulate(_records.begin(), _records.end(), qint64(0),
            [](qint64 sum, const RecordHold& other) { return sum + other->contentCalls; });
    };
    while (_records.size() > maxRecords || (_records.size() > 1 && calls() > maxCalls))
        _records.erase(_records.begin());
}

} // namespace rudu::inner
