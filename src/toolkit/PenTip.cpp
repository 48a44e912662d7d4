#include <toolkit/PenTip.h>

#include <toolkit/PointerHub.h>

#include <QGuiApplication>
#include <QLibraryInfo>
#include <QPainter>

void PenTip::showWhereNeeded(QQuickWindow& window)
{
    if (QGuiApplication::platformName().startsWith(u"wayland") && qgetenv("XDG_CURRENT_DESKTOP").contains("GNOME")
        && QLibraryInfo::version() < QVersionNumber(6, 8, 1))
        new PenTip(window);
}

void PenTip::draw(QPainter& painter)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::white);
    painter.setBrush(Qt::black);
    painter.drawEllipse(QRectF(0.5, 0.5, size - 1, size - 1));
}

PenTip::PenTip(QQuickWindow& window) : QQuickPaintedItem(window.contentItem())
{
    constexpr double abovePopups = 1'000'002;
    setZ(abovePopups);
    setSize({size, size});
    setVisible(false);
    // The PointerHub must install its event filter first. Qt calls the latest filter first, and the hub's filter
    // consumes the pen events that this filter needs.
    PointerHub::of(window);
    QCoreApplication::instance()->installEventFilter(this);
}

bool PenTip::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::TabletPress:
    case QEvent::TabletMove:
    case QEvent::TabletRelease:
        if (watched == window()) {
            setPosition(static_cast<QTabletEvent*>(event)->position() - boundingRect().center());
            setVisible(true);
        }
        return false;
    case QEvent::TabletLeaveProximity:
        setVisible(false);
        return false;
    default:
        return false;
    }
}
