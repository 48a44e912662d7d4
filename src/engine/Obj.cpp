#include <engine/Obj.h>

#include <engine/inner/Document.h>
#include <engine/ReadingLimit.h>

#include <algorithm>
#include <cmath>

namespace rudu {

using inner::call;
using inner::edit;
using inner::ObjPtr;
using inner::raw;
using inner::read;

namespace {

// Limits the number to finite values that any PDF viewer can parse.
double clampedNumber(double number)
{
    return std::isfinite(number) ? std::clamp(number, -1e9, 1e9) : 0;
}

pdf_obj* newNumber(fz_context* context, double number)
{
    number = clampedNumber(number);
    return number == std::trunc(number) && std::abs(number) < 1e9 ? pdf_new_int(context, static_cast<int64_t>(number))
                                                                  : pdf_new_real(context, static_cast<float>(number));
}

// Counts a text of `size` characters against the document's reading limit. Returns 0 if the limit is exceeded.
// Characters count less than numbers, because numbers become points and lines, which take much more memory.
qsizetype consumeTextLimit(const PDFDoc& document, qsizetype size)
{
    constexpr int charactersPerNumber = 8;
    return inner::consumeReadingLimit(document, 1 + size / charactersPerNumber) > 0 ? size : 0;
}

ObjPtr newBytes(const QByteArray& bytes)
{
    return ObjPtr(call([&](fz_context* context) {
        return pdf_new_string(context, bytes.constData(), static_cast<std::size_t>(bytes.size()));
    }));
}

ObjPtr newNumbers(pdf_document* pdf, const std::vector<double>& numbers)
{
    ObjPtr array(call([&](fz_context* context) { return pdf_new_array(context, pdf, int(numbers.size())); }));
    call([&](fz_context* context) {
        for (const double number : numbers)
            pdf_array_push_drop(context, array.get(), newNumber(context, number));
    });
    return array;
}

// Converts a value to a PDF object for this document.
struct ValueConverter {
    const PDFDoc& document;
    pdf_document* pdf;

    ObjPtr operator()(bool value) const { return ObjPtr(value ? PDF_TRUE : PDF_FALSE); }
    ObjPtr operator()(int value) const { return (*this)(double(value)); }
    ObjPtr operator()(double value) const
    {
        return ObjPtr(call([&](fz_context* context) { return newNumber(context, value); }));
    }
    ObjPtr operator()(const Name& name) const
    {
        return ObjPtr(call([&](fz_context* context) { return pdf_new_name(context, name.text.constData()); }));
    }
    ObjPtr operator()(const QString& text) const { return newBytes(inner::toPdfText(text)); }
    ObjPtr operator()(const QByteArray& bytes) const { return newBytes(bytes); }
    ObjPtr operator()(const QDateTime& date) const { return newBytes(inner::toPdfDate(date)); }
    ObjPtr operator()(const Rectangle2D& box) const
    {
        return newNumbers(pdf, {box.minX(), box.minY(), box.maxX(), box.maxY()});
    }
    ObjPtr operator()(const Matrix2D& matrix) const
    {
        return newNumbers(pdf, {matrix.m11, matrix.m12, matrix.m21, matrix.m22, matrix.m31, matrix.m32});
    }
    ObjPtr operator()(const std::vector<double>& numbers) const { return newNumbers(pdf, numbers); }
    ObjPtr operator()(NewDict) const
    {
        return ObjPtr(call([&](fz_context* context) { return pdf_new_dict(context, pdf, 4); }));
    }
    ObjPtr operator()(NewArray) const
    {
        return ObjPtr(call([&](fz_context* context) { return pdf_new_array(context, pdf, 4); }));
    }
    ObjPtr operator()(const Obj& obj) const
    {
        if (obj.document() && obj.document().get() != &document)
            throw ArgumentError(QStringLiteral("The object belongs to another document: import it."), "value");
        return ObjPtr(pdf_keep_obj(inner::context(), raw(obj)));
    }
};

} // namespace

Obj inner::Access::adopt(const PDFDoc& document, pdf_obj* kept)
{
    if (!kept)
        return {};
    return {const_cast<PDFDoc&>(document).shared_from_this(),
        std::shared_ptr<void>(kept, [](void* object) { pdf_drop_obj(context(), static_cast<pdf_obj*>(object)); })};
}

Obj inner::Access::share(const PDFDoc& document, pdf_obj* borrowed)
{
    return adopt(document, pdf_keep_obj(context(), borrowed));
}

qsizetype inner::consumeReadingLimit(const PDFDoc& document, qsizetype count)
{
    qint64& left = Access::state(document).readingBudget;
    left -= count;
    return left < 0 ? 0 : count;
}

int inner::numberOf(pdf_obj* object)
{
    return call([&](fz_context* context) { return pdf_to_num(context, object); });
}

inner::ObjectId inner::idOf(const Obj& object)
{
    const int number = object ? object.number() : 0;
    return {number, number > 0 ? nullptr : raw(object)};
}

Obj inner::inheritedValue(const Obj& dictionary, const char* key)
{
    Obj node = dictionary;
    for (int level = 0; level < 100 && node; ++level, node = node.find("Parent"))
        if (Obj value = node.find(key))
            return value;
    return {};
}

int inner::indexIn(const Obj& list, const Obj& entry)
{
    if (!list)
        return 0;
    return read(*list.document(), [&](fz_context* context, auto) {
        const int number = pdf_to_num(context, raw(entry));
        int index = 0;
        for (const int count = pdf_array_len(context, raw(list)); index < count; ++index) {
            pdf_obj* const other = pdf_array_get(context, raw(list), index);
            if (other == raw(entry) || (number > 0 && pdf_to_num(context, other) == number))
                break;
        }
        return index;
    });
}

Obj inner::dictAt(Obj dictionary, const char* key)
{
    const Obj found = dictionary.find(key);
    return found.isDict() ? found : dictionary.put(key, NewDict());
}

Obj inner::unsharedDictAt(Obj dictionary, const char* key)
{
    const Obj found = dictionary.find(key);
    if (found.isDict() && found.number() == 0)
        return found;
    Obj own = dictionary.put(key, NewDict());
    // Copies only the entries that borders and border effects use. In a malicious file, other entries may refer back to
    // the annotation.
    for (const char* entry : {"W", "S", "D", "I"})
        if (const Obj value = found.find(entry))
            own.put(entry, value);
    return own;
}

inner::ObjPtr inner::makeObject(const PDFDoc& document, const Value& value)
{
    return std::visit(ValueConverter{document, Access::pdf(document)}, value.content());
}

void inner::setContent(const Obj& stream, const QByteArray& data)
{
    constexpr int fastest = 1;
    constexpr int headerSize = 4; // qCompress puts the original size before the data
    const QByteArray compressed = qCompress(data, fastest).sliced(headerSize);
    const bool isSmaller = compressed.size() < data.size();
    const BufferPtr buffer = makeBuffer(isSmaller ? compressed : data);
    edit(*stream.document(), [&](fz_context* context, pdf_document* pdf) {
        pdf_update_stream(context, pdf, raw(stream), buffer.get(), 0);
        if (isSmaller)
            pdf_dict_put(context, raw(stream), PDF_NAME(Filter), PDF_NAME(FlateDecode));
    });
}

namespace {

// Converts an object with `get` if it passes the type check `is`. Otherwise, or for a null object, returns nothing.
template <class Test, class Get>
auto readAs(const Obj& obj, Test is, Get get) -> std::optional<decltype(get(nullptr, nullptr))>
{
    if (!raw(obj))
        return std::nullopt;
    const inner::ReadLock lock(*obj.document());
    if (!call([&](fz_context* context) { return is(context, raw(obj)); }))
        return std::nullopt;
    return call([&](fz_context* context) { return get(context, raw(obj)); });
}

bool is(const Obj& obj, int (*predicate)(fz_context*, pdf_obj*))
{
    return raw(obj)
        && read(*obj.document(), [&](fz_context* context, auto) { return predicate(context, raw(obj)) != 0; });
}

void requireType(const Obj& obj, bool condition, const char* expected)
{
    if (!condition)
        throw EngineError(EngineError::Code::Generic, QString::fromLatin1(expected),
            raw(obj) ? QStringLiteral("The object is of another type.") : QStringLiteral("There is no such object."));
}

// Locks the document for a change of `obj`. Throws if this has repaired the document, and `obj` is a direct object: the
// repair has replaced it, so the change would be lost.
class ObjEditLock : inner::EditLock {
public:
    explicit ObjEditLock(const Obj& obj) : EditLock(*obj.document())
    {
        if (hasRepaired() && obj.number() == 0)
            throw EngineError(EngineError::Code::Syntax, QStringLiteral("hasRepaired"),
                QStringLiteral("The document was damaged and has been repaired. Please try again."));
    }
};

} // namespace

Obj::operator bool() const
{
    return _object && !is(*this, pdf_is_null);
}

bool Obj::isDict() const
{
    return is(*this, pdf_is_dict);
}

bool Obj::isArray() const
{
    return is(*this, pdf_is_array);
}

bool Obj::isStream() const
{
    return is(*this, pdf_is_stream);
}

std::optional<bool> Obj::asBool() const
{
    return readAs(*this, pdf_is_bool, [](fz_context* c, pdf_obj* o) { return pdf_to_bool(c, o) != 0; });
}

std::optional<int> Obj::asInt() const
{
    return readAs(*this, pdf_is_number, [](fz_context* c, pdf_obj* o) { return pdf_to_int(c, o); });
}

std::optional<double> Obj::asNumber() const
{
    return readAs(*this, pdf_is_number, [](fz_context* c, pdf_obj* o) { return double(pdf_to_real(c, o)); });
}

std::optional<QByteArray> Obj::asName() const
{
    const auto name = readAs(*this, pdf_is_name, pdf_to_name);
    return name ? std::optional(QByteArray(*name)) : std::nullopt;
}

std::optional<QByteArray> Obj::asBytes() const
{
    if (!is(*this, pdf_is_string))
        return std::nullopt;
    const inner::ReadLock lock(*_document);
    std::size_t size = 0;
    const char* const bytes = call([&](fz_context* context) { return pdf_to_string(context, raw(*this), &size); });
    return QByteArray(bytes, consumeTextLimit(*_document, qsizetype(size)));
}

std::optional<QString> Obj::asText() const
{
    if (!is(*this, pdf_is_string))
        return std::nullopt;
    const inner::ReadLock lock(*_document);
    const QUtf8StringView text(call([&](fz_context* context) { return pdf_to_text_string(context, raw(*this)); }));
    return text.first(consumeTextLimit(*_document, text.size())).toString();
}

std::optional<QDateTime> Obj::asDate() const
{
    const auto bytes = asText();
    return bytes ? inner::fromPdfDate(bytes->toLatin1()) : std::nullopt;
}

std::optional<std::vector<double>> Obj::asNumbers(int maxCount) const
{
    if (!isArray())
        return std::nullopt;
    const inner::ReadLock lock(*_document);
    std::vector<double> numbers(
        static_cast<std::size_t>(inner::consumeReadingLimit(*_document, std::min(size(), maxCount))));
    call([&](fz_context* context) {
        for (std::size_t i = 0; i < numbers.size(); ++i)
            numbers[i] = double(pdf_array_get_real(context, raw(*this), int(i)));
    });
    return numbers;
}

std::optional<Rectangle2D> Obj::asRectangle() const
{
    const auto numbers = asNumbers();
    if (!numbers || numbers->size() < 4)
        return std::nullopt;
    return Rectangle2D((*numbers)[0], (*numbers)[1], (*numbers)[2], (*numbers)[3]);
}

std::optional<Matrix2D> Obj::asMatrix() const
{
    const auto numbers = asNumbers();
    if (!numbers || numbers->size() < 6)
        return std::nullopt;
    const std::vector<double>& n = *numbers;
    return Matrix2D{n[0], n[1], n[2], n[3], n[4], n[5]};
}

Obj Obj::find(const char* key) const
{
    if (!_object)
        return {};
    const inner::ReadLock lock(*_document);
    return inner::Access::share(
        *_document, call([&](fz_context* context) { return pdf_dict_gets(context, raw(*this), key); }));
}

std::vector<QByteArray> Obj::keys() const
{
    std::vector<QByteArray> keys;
    if (!isDict())
        return keys;
    const inner::ReadLock lock(*_document);
    const int count = call([&](fz_context* context) { return pdf_dict_len(context, raw(*this)); });
    for (int i = 0; i < count; ++i)
        keys.emplace_back(
            call([&](fz_context* context) { return pdf_to_name(context, pdf_dict_get_key(context, raw(*this), i)); }));
    return keys;
}

Obj Obj::put(const char* key, const Value& value)
{
    requireType(*this, isDict(), "isDict");
    const ObjEditLock lock(*this);
    const ObjPtr made = inner::makeObject(*_document, value);
    edit(*_document, [&](fz_context* context, auto) { pdf_dict_puts(context, raw(*this), key, made.get()); });
    return inner::Access::share(*_document, made.get());
}

void Obj::erase(const char* key)
{
    requireType(*this, isDict(), "isDict");
    const ObjEditLock lock(*this);
    edit(*_document, [&](fz_context* context, auto) { pdf_dict_dels(context, raw(*this), key); });
}

int Obj::size() const
{
    if (!_object)
        return 0;
    const inner::ReadLock lock(*_document);
    const bool isLimitReached = inner::Access::state(*_document).readingBudget < 0;
    return isLimitReached ? 0 : call([&](fz_context* context) { return pdf_array_len(context, raw(*this)); });
}

Obj Obj::at(int index) const
{
    if (!_object)
        return {};
    const inner::ReadLock lock(*_document);
    constexpr int lookupCost = 2;
    if (inner::consumeReadingLimit(*_document, lookupCost) == 0)
        return {};
    return inner::Access::share(
        *_document, call([&](fz_context* context) { return pdf_array_get(context, raw(*this), index); }));
}

Obj Obj::append(const Value& value)
{
    return insert(size(), value);
}

Obj Obj::insert(int index, const Value& value)
{
    requireType(*this, isArray(), "isArray");
    const ObjEditLock lock(*this);
    requireType(*this, index >= 0 && index <= size(), "index");
    const ObjPtr made = inner::makeObject(*_document, value);
    edit(*_document, [&](fz_context* context, auto) { pdf_array_insert(context, raw(*this), made.get(), index); });
    return inner::Access::share(*_document, made.get());
}

void Obj::eraseAt(int index)
{
    requireType(*this, isArray(), "isArray");
    const ObjEditLock lock(*this);
    requireType(*this, index >= 0 && index < size(), "index");
    edit(*_document, [&](fz_context* context, auto) { pdf_array_delete(context, raw(*this), index); });
}

QByteArray Obj::streamData() const
{
    requireType(*this, isStream(), "isStream");
    const inner::ReadLock lock(*_document);
    const inner::BufferPtr buffer(call([&](fz_context* context) { return pdf_load_stream(context, raw(*this)); }));
    return {reinterpret_cast<const char*>(buffer->data), qsizetype(buffer->len)};
}

void Obj::setStreamData(const QByteArray& data)
{
    requireType(*this, isStream(), "isStream");
    const ObjEditLock lock(*this);
    inner::setContent(*this, data);
}

int Obj::number() const
{
    return _object ? inner::numberOf(raw(*this)) : 0;
}

bool Obj::operator==(const Obj& other) const
{
    if (_object == other._object)
        return true;
    if (!_object || !other._object || _document != other._document)
        return false;
    return read(*_document, [&](fz_context* context, auto) {
        const int number = pdf_to_num(context, raw(*this));
        return number > 0 && number == pdf_to_num(context, raw(other));
    });
}

ReadingLimit::ReadingLimit(const PDFDoc& document, qint64 maxNumbers) : _document(document)
{
    inner::State& state = inner::Access::state(document);
    const qint64 fileAllowance = state.source ? state.source->size() : 0; // allows reading each number in the file once
    _outerRemainder = state.readingBudget - std::min(state.readingBudget, maxNumbers + fileAllowance);
    state.readingBudget -= _outerRemainder;
}

ReadingLimit::~ReadingLimit()
{
    inner::Access::state(_document).readingBudget += _outerRemainder;
}

bool ReadingLimit::isReached() const
{
    return inner::Access::state(_document).readingBudget < 0;
}

} // namespace rudu
