#pragma once

#include <engine/inner/ObjectWriter.h>
#include <framework/WholeWrites.h>

#include <QFile>

namespace rudu::inner {

// Keeps a file up to date with an open document at the cost of what changed: the file begins with the bytes that the
// document was opened from, and grows by a section for each save, with the objects that changed since the last one.
// Each section is a common incremental update behind a comment that tells its length and hash.
class ChangeLog {
public:
    // A repaired document lacks the table of objects that the sections build on.
    static bool isPossibleFor(const PDFDoc& document);
    // Whether the last thing in it is a section that was written to its end.
    static bool endsWithSection(const QByteArray& content);
    // The size of this content without a last section that was not written to its end.
    static qint64 wholeSize(const QByteArray& content);
    // Whether nothing but such sections follows from here on.
    static bool isAllBehind(qint64 offset, Source& source);

    explicit ChangeLog(const PDFDoc& document) : _document(document), _writer(document) { }

    // The file of before, also when its folder was renamed, goes on growing. Any other one is replaced.
    void save(const QString& path);

private:
    // An object as it was written last. The stream's buffer is kept, so that no other one can have its address.
    struct Written : ObjectWriter::Place {
        std::optional<ObjHold> copy; // none of what an earlier run has written
        BufferHold stream;
    };
    struct Section {
        QByteArray bytes; // none when nothing has changed
        std::map<int, Written> written;
        qint64 xref = 0;
        quint64 revision = 0;
        bool isWhole = false; // it lists all objects that have changed since the document was opened
    };

    bool isOurs(const QString& path) const;
    void begin(const QString& path);
    void takeOverSections();
    void openFile(const QString& path);
    void write(const QByteArray& bytes);
    void keep(Section section);

    Section makeSection(qint64 offset);
    bool isWritten(int number, pdf_obj* object, const fz_buffer* stream) const;

    const PDFDoc& _document; // owns this
    ObjectWriter _writer;
    WholeWrites<QFile> _file;
    qint64 _end = 0; // of what is safe on the disk
    qint64 _openedSize = 0; // of the user's file, with which this one begins; 0 when nobody knows
    qint64 _openedXref = 0; // what the first section builds on
    qint64 _lastXref = 0;
    int _chain = 0; // sections that a reader has to follow one by one
    quint64 _revision = 0;
    std::map<int, Written> _written;
};

} // namespace rudu::inner
