#pragma once

#include <QImage>
#include <QWidget>

// Shows a photo with a crop frame that the user can draw and move. If there is a ratio, the frame keeps it.
class PhotoCropper : public QWidget {
    Q_OBJECT

public:
    explicit PhotoCropper(QWidget* parent = nullptr) : QWidget(parent) { }

    void setPhoto(const QImage& photo, double ratio = 0); // `ratio` is width / height, or 0 for any
    bool hasPhoto() const { return !_photo.isNull(); }
    // Returns the part within the frame, in the resolution of the photo.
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
    QRect _frame; // in pixels of the photo
    QPoint _grip; // start of the drag, in pixels of the photo; relative to the frame while moving it
    bool _isMoving = false;
};
