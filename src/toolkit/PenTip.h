#pragma once

#include <QQuickPaintedItem>
#include <QQuickWindow>

// Draws a dot at the position of the pen. On GNOME with Wayland, Qt before 6.8.1 shows no cursor for a pen, so users of
// a tablet without a screen could not see where they write.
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
