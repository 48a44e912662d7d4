#pragma once

#include <QImage>
#include <QWidget>

// Shows a photo and a frame on it, which the user draws anew or moves. With a ratio the frame keeps it.
class PhotoCropper : public QWidget {
    Q_OBJECT

public:
    explicit PhotoCropper(QWidget* parent = nullptr) : QWidget(parent) { }

    void setPhoto(const QImage& photo, double ratio = 0); // width by height; 0: free
    bool hasPhoto() const { return !_photo.isNull(); }
    // What lies in the frame, at the photo's own resolution.
    QImage cropped() const { return _photo.copy(_frame); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

private:
    double scale() const;
    QRect shownPhoto() const;
    QPoint toPhoto(const QPointF& point) const;
    QRect largestFrame() const;

    QImage _photo;
    double _ratio = 0;
    QRect _frame; // in the photo's pixels
    QPoint _grip;
    bool _isMoving = false;
};
