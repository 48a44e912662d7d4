#pragma once

#include <engine/inner/Document.h>
#include <framework/WholeWrites.h>

#include <map>
#include <QFile>
#include <set>

namespace rudu::inner {

// Keeps a file up to date with an open document at the cost of what changed: the file begins with the bytes that the
// document was opened from, and grows by a section for each save, with the objects that changed since the last one.
// Each section is a common incremental update behind a comment that tells its length and hash.
class ChangeLog {
public:
    // A repaired document lacks the table of objects that the sections build on.
    static bool isPossibleFor(const PDFDoc& document);
    // The size of this content without a last section that was not written to its end.
    static qint64 wholeSize(const QByteArray& content);
    // Whether nothing but such sections follows from here on.
    static bool isAllBehind(qint64 offset, Source& source);

    explicit ChangeLog(const PDFDoc& document);

    // The file of before, also when its folder was renamed, goes on growing. Any other one is replaced.
    void save(const QString& path);
    // For the user's file: what it was when it was opened, and behind that one section with all that has changed since.
    // New objects that nothing leads to stay out.
    void writeAppended(QIODevice& file);
    // Without the bytes that it was opened from; the caller has the lock, and hides what was removed. MuPDF does the
    // same for documents that are not enciphered. Of others it spoils what they have in clear or under another key:
    // metadata, attachments.
    void writeWhole(QIODevice& file);

private:
    // An object as it was written last. The stream's buffer is kept, so that no other one can have its address.
    struct Written {
        QByteArray text;
        std::shared_ptr<fz_buffer> stream;
        qint64 offset = 0;
        int generation = 0;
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
    // Adds those of the other objects that the trailer or the needed ones lead to.
    void follow(std::set<int> others, std::vector<int>& needed) const;
    // `previous` is the place of the list that this one adds to; 0 when there is none.
    void writeObjects(
        QIODevice& file, const std::vector<int>& numbers, int objectCount, qint64 offset, qint64 previous);
    QByteArray closing(std::map<int, Written> listed, int objectCount, qint64 offset, qint64 previous, bool isCopy);
    pdf_xref_entry* entryOf(int number) const;
    Written describe(const pdf_xref_entry& entry, const QByteArray& text, qint64 offset) const;
    QByteArray fullText(const pdf_xref_entry& entry, int number);
    static QByteArray tableOf(const std::map<int, Written>& listed);
    QByteArray streamOf(const std::map<int, Written>& listed, pdf_obj* trailer, int ownNumber);
    QByteArray print(pdf_obj* object, pdf_crypt* crypt = nullptr, int number = 0, int generation = 0);

    const PDFDoc& _document; // owns this
    WholeWrites<QFile> _file;
    qint64 _end = 0; // of what is safe on the disk
    qint64 _openedSize = 0; // of the user's file, with which this one begins; 0 when nobody knows
    qint64 _openedXref = 0; // what the first section builds on
    qint64 _lastXref = 0;
    int _chain = 0; // sections that a reader has to follow one by one
    quint64 _revision = 0;
    std::map<int, Written> _written;
    BufferHold _buffer;
    std::unique_ptr<fz_output, Drop<fz_drop_output>> _output;
};

} // namespace rudu::inner
