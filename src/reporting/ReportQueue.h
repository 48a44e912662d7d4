#pragma once

#include <framework/Task.h>

#include <chrono>
#include <functional>
#include <QDeadlineTimer>
#include <QFile>
#include <QNetworkAccessManager>
#include <QTimer>
#include <QUuid>

// Reports on their way to one service. They wait in a file, so that neither a crash nor a missing network loses them,
// and go out in batches some time later. Failures are nobody's business: the pauses grow, and what the service refuses
// for good is dropped.
//
// Entries are lines without line breaks. The queue lives on a thread of its own, where it may block.
class ReportQueue : public QObject {
    Q_OBJECT

public:
    struct Limits {
        int batchCount; // entries
        qsizetype batchSize; // bytes
        qsizetype entrySize; // longer ones are dropped
        int capacity; // the oldest ones go first
    };
    struct Post {
        QNetworkRequest request;
        QByteArray body;
    };
    static constexpr std::chrono::seconds longestFlush{2}; // a program that is ending has no more time
    using MakePost = std::function<Post(const QByteArrayList& batch, const QByteArray& installation)>;

    // Nothing is sent before the first period has passed.
    static std::shared_ptr<ReportQueue> create(Limits limits, std::chrono::milliseconds period, MakePost makePost);

    // The file may hold entries of earlier runs. Until then everything waits in memory: a second process, which soon
    // ends, would take them away from the first.
    void open(const QString& path, const QUuid& installation);
    // Done when the file has it.
    Task<> add(QByteArray entry);
    // Sends everything now. Done when that has worked or has failed, or at the given time.
    Task<> flush(QDeadlineTimer end = longestFlush);

private:
    ReportQueue(Limits limits, std::chrono::milliseconds period, MakePost makePost);

    void readFile(const QString& path);
    void append(const QByteArray& entry);
    void writeFile();
    void send();
    QByteArrayList nextBatch() const;
    void onAnswer(const QNetworkReply& answer, qsizetype count);
    void endFlush();

    const Limits _limits;
    const std::chrono::milliseconds _period;
    const MakePost _makePost;
    QNetworkAccessManager* _network = nullptr; // made for the first batch
    QTimer _timer{this};
    QFile _file;
    bool _maySend = false; // since `open`, even if the file could not be opened
    QByteArray _installation;
    QByteArrayList _entries;
    qsizetype _underWay = 0; // the first ones
    std::chrono::milliseconds _pause;
    std::vector<TaskSource<>> _flushes;
};
