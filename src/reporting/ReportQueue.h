#pragma once

#include <framework/Task.h>

#include <chrono>
#include <functional>
#include <QDeadlineTimer>
#include <QFile>
#include <QNetworkAccessManager>
#include <QTimer>
#include <QUuid>

// Sends reports to a service. They are stored in a file, so that they survive a crash or a missing network, and sent in
// batches after some time. Failures are not reported to the caller: the queue tries again after increasing pauses, and
// drops reports that the service rejects permanently.
//
// Entries must not contain line breaks. All queues share one thread, so that slow disks do not block the callers.
class ReportQueue : public QObject {
    Q_OBJECT

public:
    struct Limits {
        int batchCount; // entries
        qsizetype batchSize; // bytes
        qsizetype entrySize; // bytes; longer entries are dropped
        int capacity; // entries; the oldest ones are dropped first
    };
    struct Post {
        QNetworkRequest request;
        QByteArray body;
    };
    static constexpr std::chrono::seconds flushTimeout{2}; // limits the delay when the program ends
    using MakePost = std::function<Post(const QByteArrayList& batch, const QByteArray& installation)>;

    // Sends the first reports one period after `open`, unless `flush` is called earlier.
    static std::shared_ptr<ReportQueue> create(Limits limits, std::chrono::milliseconds period, MakePost makePost);

    // Opens the file, which may contain entries of earlier runs. Entries that were added before stay in memory until
    // then. Call it only in the process that owns the file, not in a second instance of the program that soon ends.
    void open(const QString& path, const QUuid& installation);
    // Adds an entry to the queue, and to the file if that is open. Finishes when this is done.
    Task<> add(QByteArray entry);
    // Sends all entries now. Finishes when they are sent, after a failure, or at `end`.
    Task<> flush(QDeadlineTimer end = flushTimeout);

private:
    ReportQueue(Limits limits, std::chrono::milliseconds period, MakePost makePost);

    void readFile(const QString& path);
    void append(const QByteArray& entry);
    void writeFile();
    void send();
    QByteArrayList nextBatch() const;
    void onReply(const QNetworkReply& reply, qsizetype count);
    void endFlush();

    const Limits _limits;
    const std::chrono::milliseconds _period;
    const MakePost _makePost;
    QNetworkAccessManager* _network = nullptr; // created for the first batch
    QTimer _timer{this};
    QFile _file;
    bool _maySend = false; // true after `open`, even if the file could not be opened
    QByteArray _installation;
    QByteArrayList _entries;
    qsizetype _sendingCount = 0; // number of entries that are being sent, from the start of `_entries`
    std::chrono::milliseconds _retryDelay;
    std::vector<TaskSource<>> _pendingFlushes;
};
