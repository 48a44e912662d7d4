#pragma once

#include <QQuickPaintedItem>
#include <QQuickWindow>

// A dot where the pen is, for GNOME on Wayland: there Qt shows nothing before 6.8.1, and whoever writes on a tablet
// without a screen would not see where.
class PenTip : public QQuickPaintedItem {
    Q_OBJECT

public:
    static constexpr double size = 5;

    static void showWhereNeeded(QQuickWindow& window);
    static void draw(QPainter& painter);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paint(QPainter* painter) override { draw(*painter); }

private:
    explicit PenTip(QQuickWindow& window);
};
