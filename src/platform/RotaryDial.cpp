#include <platform/RotaryDial.h>

#include <framework/Delay.h>
#include <framework/Logger.h>

#include <fcntl.h>
#include <libevdev/libevdev.h>
#include <QDir>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QSocketNotifier>
#include <QWindow>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

const QString devices = QStringLiteral("/dev/input");

// Whether the device is a dial. Reads its capabilities from sysfs, because not every user may read the device file.
bool isDial(const QString& name)
{
    QFile file(QStringLiteral("/sys/class/input/%1/device/capabilities/rel").arg(name));
    if (!file.open(QIODevice::ReadOnly))
        return false;
    return file.readAll().trimmed().split(' ').last().toULongLong(nullptr, 16) >> REL_DIAL & 1;
}

bool isActive()
{
    return QGuiApplication::applicationState() == Qt::ApplicationActive;
}

} // namespace

class RotaryDials::Dial {
public:
    // Returns null and sets `errno` if the device cannot be opened.
    static std::unique_ptr<Dial> open(const QString& path, RotaryDials& owner)
    {
        const int file = ::open(path.toLocal8Bit().constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
        libevdev* device = nullptr;
        if (file < 0)
            return nullptr;
        if (const int error = libevdev_new_from_fd(file, &device); error < 0) {
            ::close(file);
            errno = -error;
            return nullptr;
        }
        return std::make_unique<Dial>(file, device, path, owner);
    }

    Dial(int file, libevdev* device, QString path, RotaryDials& owner)
        : _file(file), _device(device), _path(std::move(path)), _owner(owner), _notifier(file, QSocketNotifier::Read)
    {
        connect(&_notifier, &QSocketNotifier::activated, &_notifier, [this] { read(); });
    }
    ~Dial()
    {
        _notifier.setEnabled(false);
        libevdev_free(_device);
        ::close(_file);
    }
    Dial(const Dial&) = delete;
    Dial& operator=(const Dial&) = delete;

private:
    void read()
    {
        int steps = 0;
        std::vector<bool> presses;
        input_event event{};
        int status = LIBEVDEV_READ_STATUS_SUCCESS;
        for (unsigned how = LIBEVDEV_READ_FLAG_NORMAL; status >= 0;) {
            status = libevdev_next_event(_device, how, &event);
            how = status == LIBEVDEV_READ_STATUS_SYNC ? LIBEVDEV_READ_FLAG_SYNC : LIBEVDEV_READ_FLAG_NORMAL;
            if (status < 0)
                break;
            if (event.type == EV_REL && event.code == REL_DIAL)
                steps += event.value;
            else if (event.type == EV_KEY && event.value != 2) // 2 means that a held key is repeated
                presses.push_back(event.value == 1);
        }
        if (isActive())
            notifyOwner(steps, presses);
        if (status != -EAGAIN && status != -EINTR)
            QMetaObject::invokeMethod(
                &_owner, [&owner = _owner, path = _path] { owner._dials.erase(path); }, Qt::QueuedConnection);
    }

    void notifyOwner(int steps, const std::vector<bool>& presses) const
    {
        runGuarded([&] {
            if (steps != 0)
                _owner.turned(steps);
            for (const bool isPressed : presses)
                _owner.pressed(isPressed);
        });
    }

    const int _file;
    libevdev* const _device;
    const QString _path;
    RotaryDials& _owner;
    QSocketNotifier _notifier;
};

RotaryDials::RotaryDials()
{
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive)
            runGuarded([this] { controlAcquired(); });
    });
    // Waits a second, because a new device file gets its permissions a moment after it was created.
    connect(&_watcher, &QFileSystemWatcher::directoryChanged, this,
        [this] { QTimer::singleShot(1s, this, &RotaryDials::find); });
    _watcher.addPath(devices);
    find();
}

RotaryDials::~RotaryDials() = default;

void RotaryDials::find()
{
    const auto names = QDir(devices).entryList({QStringLiteral("event*")}, QDir::System);
    for (const QString& name : names) {
        const QString path = devices + u'/' + name;
        if (_dials.contains(path) || !isDial(name))
            continue;
        if (auto dial = Dial::open(path, *this))
            _dials[path] = std::move(dial);
        else if (!std::exchange(_isFailureLogged, true))
            Logger::write(SeverityLevel::Information,
                QStringLiteral("There is a rotary dial, but it cannot be read: %1")
                    .arg(QString::fromLocal8Bit(strerror(errno))));
    }
}

RotaryDialKeys::RotaryDialKeys()
{
    _release.setSingleShot(true);
    _release.setInterval(20ms);
    connect(&_release, &QTimer::timeout, this, [this] { runGuarded([this] { pressed(false); }); });
    qGuiApp->installEventFilter(this);
}

bool RotaryDialKeys::eventFilter(QObject* watched, QEvent* event)
{
    const bool isPress = event->type() == QEvent::KeyPress;
    if ((!isPress && event->type() != QEvent::KeyRelease) || !watched->isWindowType())
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (key.modifiers() != Qt::NoModifier)
        return false;
    switch (key.key()) {
    case Qt::Key_F7:
    case Qt::Key_F8:
        if (isPress)
            runGuarded([&] { turned(key.key() == Qt::Key_F8 ? 1 : -1); });
        return true;
    case Qt::Key_F9:
        if (!isPress)
            _release.start();
        else if (_release.isActive())
            _release.stop();
        else if (!key.isAutoRepeat())
            runGuarded([&] { pressed(true); });
        return true;
    default:
        return false;
    }
}
