#pragma once

#include <engine/inner/Document.h>

#include <map>
#include <set>
#include <span>

namespace rudu::inner {

// Writes objects of a document in PDF syntax, and the cross-reference section for them. The caller locks the document.
class ObjectWriter {
public:
    struct FilePosition {
        qint64 offset = 0;
        int generation = 0;
        // If set, `offset` is the object number of the object stream, and `generation` is the index in it.
        bool isInObjectStream = false;
    };
    using FilePositions = std::map<int, FilePosition>; // by object number
    static constexpr FilePosition freeListHead{0, 65535, false}; // entry of object 0, the head of the free list

    explicit ObjectWriter(const PDFDoc& document);

    // Writes the user's file as an incremental update: the bytes of the file when it was opened, and one section with
    // all changes since then. New objects that nothing refers to are omitted.
    void writeIncremental(QIODevice& file);
    // Writes a complete file instead of an incremental update. The caller hides removed objects (`WithoutRemoved`).
    // `pdf_write_document` is no substitute: in encrypted documents, it corrupts streams that are not encrypted or have
    // another key, such as metadata and attachments. In MuPDF 1.21, it also cannot write object streams, which
    // `usesObjectStreams` enables.
    void writeComplete(QIODevice& file, bool usesObjectStreams = false);

    // Returns the object in PDF syntax. The result is not a copy, and only valid until the next call.
    QByteArray print(pdf_obj* object, pdf_crypt* crypt = nullptr, int number = 0, int generation = 0);
    QByteArray serialize(const pdf_xref_entry& entry, int number); // returns everything from `obj` to `endobj`
    static FilePosition positionOf(const pdf_xref_entry& entry, qint64 offset);
    // Returns the cross-reference section, which begins at `offset`, and the trailer. `previous` is the offset of the
    // previous cross-reference section, or 0 if there is none. `changes` is the value of the trailer entry
    // `changesKey`.
    QByteArray xrefAndTrailer(
        FilePositions listed, int objectCount, qint64 offset, qint64 previous, const std::vector<qint64>& changes = {});

private:
    // Adds to `needed` all objects from `others` to which the trailer or an object in `needed` refers, directly or
    // through other objects.
    void collectReachable(std::set<int> others, std::vector<int>& needed) const;
    void writeObjects(QIODevice& file, const std::vector<int>& numbers, int objectCount, qint64 offset, qint64 previous,
        bool usesObjectStreams = false);
    QByteArray serializeObjectStream(std::span<const int> numbers, int streamNumber, FilePositions& listed);
    pdf_xref_entry* entryOf(int number) const;
    bool isStream(int number) const;
    static QByteArray xrefTable(const FilePositions& listed);
    QByteArray xrefStream(const FilePositions& listed, pdf_obj* trailer, int streamNumber);

    const PDFDoc& _document;
    BufferPtr _buffer;
    std::unique_ptr<fz_output, Drop<fz_drop_output>> _output;
};

} // namespace rudu::inner
