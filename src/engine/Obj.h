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

// One object of a PDF file: a dictionary, an array, a stream, a name, a number, a text. It is a handle: copies mean the
// same object, and it keeps its document alive. A missing entry is a null object; a wrong type reads as missing.
class Obj {
public:
    Obj() = default;

    explicit operator bool() const; // anything but null
    bool isDict() const; // streams too
    bool isArray() const;
    bool isStream() const;

    std::optional<bool> asBool() const;
    std::optional<int> asInt() const;
    std::optional<double> asNumber() const;
    std::optional<QByteArray> asName() const;
    std::optional<QByteArray> asBytes() const;
    std::optional<QString> asText() const;
    std::optional<QDateTime> asDate() const; // with the offset that is written in it
    std::optional<Rectangle2D> asRectangle() const;
    std::optional<Matrix2D> asMatrix() const;
    // The first numbers of an array. Only lists of points have more, and a trap would have millions.
    static constexpr int usualNumbers = 32;
    static constexpr int allNumbers = std::numeric_limits<int>::max();
    std::optional<std::vector<double>> asNumbers(int most = usualNumbers) const;

    // Dictionaries. What is put in is handed back as it stands there.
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

    // Streams: the content without its compression.
    QByteArray streamData() const;
    void setStreamData(const QByteArray& data);

    std::shared_ptr<PDFDoc> document() const { return _document; }
    int number() const; // in the file; 0 for one that stands inside another

    // The same object of the file; direct objects (those without a number) are the same only as the same handle.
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

// What can be put into a dictionary or an array.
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
