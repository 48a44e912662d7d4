#include <reporting/ReportQueue.h>

#include <QNetworkReply>
#include <QNetworkRequest>
#include <QThread>

using namespace std::chrono_literals;

namespace {

constexpr auto initialRetryDelay = 10s;
constexpr auto maxRetryDelay = 1h;
constexpr auto requestTimeout = 30s;

// The thread of all queues. It ends when the last queue is destroyed.
class ReportThread : public QThread {
public:
    ReportThread()
    {
        setObjectName(QStringLiteral("Reports"));
        start(LowPriority);
    }
    ~ReportThread() override
    {
        quit();
        wait();
    }
};

std::shared_ptr<ReportThread> sharedThread()
{
    static std::weak_ptr<ReportThread> current;
    auto thread = current.lock();
    if (!thread)
        current = thread = std::make_shared<ReportThread>();
    return thread;
}

// Whether the service has accepted the reports, or rejected them for good. Otherwise, they must be sent again later,
// because there was no network, a captive portal has intercepted the request, or the service was busy.
bool isFinalReply(const QNetworkReply& reply)
{
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    return status / 100 == 2 || (status / 100 == 4 && status != 408 && status != 429);
}

} // namespace

std::shared_ptr<ReportQueue> ReportQueue::create(Limits limits, std::chrono::milliseconds period, MakePost makePost)
{
    const auto thread = sharedThread();
    auto* queue = new ReportQueue(limits, period, std::move(makePost));
    queue->moveToThread(thread.get());
    const auto destroy = [thread](ReportQueue* ended) {
        QMetaObject::invokeMethod(ended, [ended] { delete ended; }, Qt::BlockingQueuedConnection);
    };
    return {queue, destroy};
}

ReportQueue::ReportQueue(Limits limits, std::chrono::milliseconds period, MakePost makePost)
    : _limits(limits), _period(period), _makePost(std::move(makePost)), _retryDelay(initialRetryDelay)
{
    _timer.setSingleShot(true);
    connect(&_timer, &QTimer::timeout, this, &ReportQueue::send);
}

void ReportQueue::open(const QString& path, const QUuid& installation)
{
    QMetaObject::invokeMethod(this, [this, path, installation] {
        _installation = installation.toByteArray(QUuid::WithoutBraces);
        readFile(path);
    });
}

void ReportQueue::readFile(const QString& path)
{
    _file.setFileName(path);
    // If the file cannot be opened, reports that were not sent are lost when the program ends.
    if (_file.open(QIODevice::ReadWrite, QFile::ReadOwner | QFile::WriteOwner)) {
        QByteArrayList earlier = _file.readAll().split('\n');
        earlier.removeLast(); // empty string, or an entry that is incomplete after a crash
        _entries = earlier + _entries;
        writeFile();
    }
    _maySend = true;
    _timer.start(_period);
}

Task<> ReportQueue::add(QByteArray entry)
{
    const TaskSource<> written;
    QMetaObject::invokeMethod(this, [this, entry, written] {
        append(entry);
        written.complete();
    });
    return written.task();
}

void ReportQueue::append(const QByteArray& entry)
{
    if (entry.size() > _limits.entrySize)
        return;
    _entries.append(entry);
    if (_entries.size() > _limits.capacity) {
        _entries.remove(_sendingCount, _entries.size() - _limits.capacity);
        writeFile();
    } else if (_file.isOpen()) {
        _file.write(entry + '\n');
        _file.flush();
    }
    if (_maySend && !_timer.isActive() && _sendingCount == 0)
        _timer.start(_period);
}

void ReportQueue::writeFile()
{
    if (!_file.isOpen())
        return;
    _file.resize(0);
    _file.seek(0);
    for (const QByteArray& entry : _entries)
        _file.write(entry + '\n');
    _file.flush();
}

void ReportQueue::send()
{
    if (_sendingCount > 0)
        return;
    if (_entries.isEmpty() || !_maySend)
        return endFlush();
    if (!_network)
        _network = new QNetworkAccessManager(this);
    const QByteArrayList batch = nextBatch();
    _sendingCount = batch.size();
    Post post = _makePost(batch, _installation);
    post.request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    post.request.setTransferTimeout(int(std::chrono::milliseconds(requestTimeout).count()));
    QNetworkReply* const reply = _network->post(post.request, post.body);
    connect(reply, &QNetworkReply::finished, this, [this, reply] {
        onReply(*reply, _sendingCount);
        reply->deleteLater();
    });
}

QByteArrayList ReportQueue::nextBatch() const
{
    QByteArrayList batch;
    qsizetype size = 0;
    for (const QByteArray& entry : _entries) {
        size += entry.size() + 1;
        if (!batch.isEmpty() && (size > _limits.batchSize || batch.size() == _limits.batchCount))
            break;
        batch.append(entry);
    }
    return batch;
}

void ReportQueue::onReply(const QNetworkReply& reply, qsizetype count)
{
    _sendingCount = 0;
    if (!isFinalReply(reply)) {
        _timer.start(_retryDelay);
        _retryDelay = std::min<std::chrono::milliseconds>(_retryDelay * 2, maxRetryDelay);
        return endFlush();
    }
    _retryDelay = initialRetryDelay;
    _entries.remove(0, count);
    writeFile();
    if (!_pendingFlushes.empty())
        send();
    else if (!_entries.isEmpty())
        _timer.start(_period);
}

Task<> ReportQueue::flush(QDeadlineTimer end)
{
    const TaskSource<> sent;
    QMetaObject::invokeMethod(this, [this, sent, end] {
        _pendingFlushes.push_back(sent);
        QTimer::singleShot(int(end.remainingTime()), this, [sent] { sent.complete(); });
        send();
    });
    return sent.task();
}

void ReportQueue::endFlush()
{
    for (const auto& flush : std::exchange(_pendingFlushes, {}))
        flush.complete();
}
