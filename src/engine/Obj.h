#pragma once

#include <geometry/Matrix2D.h>
#include <geometry/Rectangle2D.h>

#include <limits>
#include <memory>
#include <optional>
#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <variant>
#include <vector>

namespace rudu {

class PDFDoc;
class Value;
namespace inner {
struct Access;
}

// An object of a PDF document, such as a dictionary, array, stream, name, number or string. A handle: copies refer to
// the same object and keep the document alive. Missing entries are null objects, and conversions to another type return
// nothing.
class Obj {
public:
    Obj() = default;

    explicit operator bool() const; // false for null objects
    bool isDict() const; // also true for streams
    bool isArray() const;
    bool isStream() const;

    std::optional<bool> asBool() const;
    std::optional<int> asInt() const;
    std::optional<double> asNumber() const;
    std::optional<QByteArray> asName() const;
    std::optional<QByteArray> asBytes() const;
    std::optional<QString> asText() const;
    std::optional<QDateTime> asDate() const; // with the UTC offset from the file
    std::optional<Rectangle2D> asRectangle() const;
    std::optional<Matrix2D> asMatrix() const;
    static constexpr int defaultNumberLimit = 32;
    static constexpr int allNumbers = std::numeric_limits<int>::max();
    // Returns the first numbers of an array. The default limit protects against malformed files with millions of them.
    // Use `allNumbers` for lists of points.
    std::optional<std::vector<double>> asNumbers(int maxCount = defaultNumberLimit) const;

    // Dictionaries. `put` returns the new entry.
    Obj find(const char* key) const;
    std::vector<QByteArray> keys() const;
    Obj put(const char* key, const Value& value);
    void erase(const char* key);

    // Arrays.
    int size() const;
    Obj at(int index) const;
    Obj append(const Value& value);
    Obj insert(int index, const Value& value);
    void eraseAt(int index);

    // Streams, with uncompressed data.
    QByteArray streamData() const;
    void setStreamData(const QByteArray& data);

    std::shared_ptr<PDFDoc> document() const { return _document; }
    int number() const; // object number; 0 for direct objects

    // Compares identity, not content: equal object numbers or, for direct objects, the same object in memory.
    bool operator==(const Obj& other) const;

private:
    friend struct inner::Access;
    Obj(std::shared_ptr<PDFDoc> document, std::shared_ptr<void> object)
        : _document(std::move(document)), _object(std::move(object))
    {
    }

    std::shared_ptr<PDFDoc> _document;
    std::shared_ptr<void> _object;
};

struct Name {
    QByteArray text;
};
struct NewDict { };
struct NewArray { };

// A new value for a dictionary or an array.
class Value {
public:
    using Content = std::variant<bool, int, double, Name, QString, QByteArray, QDateTime, Rectangle2D, Matrix2D,
        std::vector<double>, NewDict, NewArray, Obj>;

    template <class T>
        requires std::constructible_from<Content, T>
    Value(T&& content) : _content(std::forward<T>(content))
    {
    }

    const Content& content() const { return _content; }

private:
    Content _content;
};

} // namespace rudu
