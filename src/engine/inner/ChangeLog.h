#pragma once

#include <engine/inner/ObjectWriter.h>
#include <framework/CheckedWrites.h>

#include <QFile>

namespace rudu::inner {

// Saves an open document to its working copy by appending only what has changed. The working copy starts with the bytes
// that the document was opened from. Each save appends a section with the objects that changed since the previous save:
// a PDF incremental update, preceded by a comment with its length and hash.
class ChangeLog {
public:
    // Whether changes can be appended. Not supported for repaired documents, which have no valid cross-reference table
    // that an incremental update could continue, for locked documents, and for those made in memory.
    static bool isPossibleFor(const PDFDoc& document);
    // Whether the content ends with a complete section.
    static bool endsWithSection(const QByteArray& content);
    // Size of the content without an incomplete section at the end.
    static qint64 completeSize(const QByteArray& content);
    // Whether everything from this offset to the end of the source consists of sections that `save` has appended. Does
    // not check their hashes.
    static bool consistsOfSections(qint64 offset, Source& source);

    explicit ChangeLog(const PDFDoc& document) : _document(document), _writer(document) { }

    // Saves the document to this file. If it is the file of the previous save (even in a folder that was renamed
    // since), or the file that the document was opened from, only appends the changes. Replaces any other file.
    void save(const QString& path);

private:
    // An object as it was last written. Streams are compared by the address of their buffer. Holding a reference to the
    // buffer prevents a new one from getting the same address.
    struct Written : ObjectWriter::FilePosition {
        std::optional<ObjPtr> copy; // nullopt if it was written before the document was opened
        BufferPtr stream;
    };
    struct Section {
        QByteArray bytes; // empty if nothing has changed
        std::map<int, Written> written;
        qint64 xref = 0;
        quint64 revision = 0;
        bool isCumulative = false; // its cross-reference section lists the objects of all earlier sections, too
    };

    bool isCurrentFile(const QString& path) const;
    void begin(const QString& path);
    void collectEarlierSections();
    void openFile(const QString& path);
    void write(const QByteArray& bytes);
    void recordSection(Section section);

    Section makeSection(qint64 offset);
    bool isWritten(int number, pdf_obj* object, const fz_buffer* stream) const;

    const PDFDoc& _document; // owns this object
    ObjectWriter _writer;
    CheckedWrites<QFile> _file;
    qint64 _end = 0; // end of the last section (incremental update) that was synced to disk
    qint64 _openedSize = 0; // size of the user's file, whose bytes the working copy begins with; 0 if unknown
    qint64 _openedXref = 0; // cross-reference offset to which the /Prev of cumulative sections refers
    qint64 _lastXref = 0;
    int _chainLength = 0; // number of sections that are linked by /Prev
    quint64 _revision = 0;
    std::map<int, Written> _written;
};

} // namespace rudu::inner
