#pragma once

#include <engine/inner/Document.h>

#include <map>
#include <set>
#include <span>

namespace rudu::inner {

// Writes objects of a document as they stand in a file, and the list that leads to them. The caller has the document's
// lock.
class ObjectWriter {
public:
    // Where an object stands in a file.
    struct Place {
        qint64 offset = 0;
        int generation = 0;
        bool isPacked = false; // then these are the stream of objects that holds it, and the place there
    };
    using Places = std::map<int, Place>; // by number
    static constexpr Place freeHead{0, 65535, false}; // number 0 begins the list of free objects

    explicit ObjectWriter(const PDFDoc& document);

    // For the user's file: what it was when it was opened, and behind that one section with all that has changed since.
    // New objects that nothing leads to stay out.
    void writeAppended(QIODevice& file);
    // Without the bytes that it was opened from; the caller hides what was removed. MuPDF does the same for documents
    // that are not enciphered. Of others it spoils what they have in clear or under another key: metadata, attachments.
    // It also writes no streams of objects: `isPacked` does.
    void writeWhole(QIODevice& file, bool isPacked = false);

    // Not a copy: valid until the next call.
    QByteArray print(pdf_obj* object, pdf_crypt* crypt = nullptr, int number = 0, int generation = 0);
    QByteArray fullText(const pdf_xref_entry& entry, int number);
    static Place placeOf(const pdf_xref_entry& entry, qint64 offset);
    // The references to these objects, which stand right behind them, and the trailer. `previous` is the place of the
    // list that this one adds to; 0 when there is none. `changes` is the trailer's entry for `changesKey`.
    QByteArray closing(
        Places listed, int objectCount, qint64 offset, qint64 previous, const std::vector<qint64>& changes = {});

private:
    // Adds those of the other objects that the trailer or the needed ones lead to.
    void follow(std::set<int> others, std::vector<int>& needed) const;
    void writeObjects(QIODevice& file, const std::vector<int>& numbers, int objectCount, qint64 offset, qint64 previous,
        bool isPacked = false);
    QByteArray packedText(std::span<const int> numbers, int ownNumber, Places& listed);
    pdf_xref_entry* entryOf(int number) const;
    bool isStream(int number) const;
    static QByteArray tableOf(const Places& listed);
    QByteArray streamOf(const Places& listed, pdf_obj* trailer, int ownNumber);

    const PDFDoc& _document;
    BufferHold _buffer;
    std::unique_ptr<fz_output, Drop<fz_drop_output>> _output;
};

} // namespace rudu::inner
