#pragma once

#include <presentation/workspace/IProtractor.h>
#include <radial/protractor/ProtractorStrokeGuide.h>
#include <toolkit/DialGesture.h>
#include <viewer/DocumentViewer.h>

// Handles input for the protractor. Dragging its center moves it, and tapping the center closes it. Dragging the ring
// rotates the second ruler, and tapping the ring switches between coarse and fine steps.
class RadialDialCode : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(IProtractor* protractor MEMBER _protractor NOTIFY partsChanged REQUIRED)
    Q_PROPERTY(DocumentViewer* viewer READ viewer WRITE setViewer NOTIFY viewerChanged REQUIRED)
    Q_PROPERTY(QQuickItem* desk MEMBER _desk NOTIFY partsChanged REQUIRED) // area in which the protractor can be moved
    Q_PROPERTY(QQuickItem* menu MEMBER _menu NOTIFY partsChanged REQUIRED) // radial menu; must not cover the protractor
    Q_PROPERTY(QQuickItem* container MEMBER _container NOTIFY partsChanged REQUIRED) // parent of all visible parts
    Q_PROPERTY(QQuickItem* inset MEMBER _inset NOTIFY partsChanged REQUIRED) // center, which can be dragged
    Q_PROPERTY(QQuickItem* ring MEMBER _ring NOTIFY partsChanged REQUIRED)

    PROPERTY(QPointF, place, setPlace) // position of the container
    PROPERTY(double, degrees, setDegrees) // angle from the horizontal ruler to the other one, counterclockwise
    PROPERTY(QString, label, setLabel) // angle between the rulers as text, at most 180 degrees
    PROPERTY(bool, isFaded, setIsFaded) // translucent, to show the page below

public:
    RadialDialCode() : NotifyBase(Owner::Qml) { }

    ~RadialDialCode() override;

    DocumentViewer* viewer() const { return _viewer; }
    void setViewer(DocumentViewer* viewer);

    Q_INVOKABLE void load(); // call this when all items have been created

    Q_SIGNAL void viewerChanged();
    Q_SIGNAL void partsChanged();

private:
    struct TapListener : PointerListener {
        std::function<void()> onTap;
        bool tapped(const PointerSample&) override { return onTap(), true; }
        bool doubleTapped(const PointerSample& tap) override { return tapped(tap); }
    };

    Rectangle2D shownBounds() const;
    void updatePosition();
    void avoidMenu();
    void updateRotationVisual();
    std::vector<Line2D> findRulers(const QQuickItem& item) const;

    QPointer<IProtractor> _protractor;
    QPointer<DocumentViewer> _viewer;
    QPointer<QQuickItem> _desk;
    QPointer<QQuickItem> _menu;
    QPointer<QQuickItem> _container;
    QPointer<QQuickItem> _inset;
    QPointer<QQuickItem> _ring;

    const std::shared_ptr<ProtractorStrokeGuide> _stroke = std::make_shared<ProtractorStrokeGuide>();
    std::optional<DragGesture> _insetDrag;
    std::optional<DialGesture> _dial;
    TapListener _insetTap;
    TapListener _ringTap;
    std::vector<Subscription> _subscriptions;
};
