#pragma once

#include <presentation/workspace/IProtractor.h>
#include <radial/dial/RadialDialStroke.h>
#include <toolkit/DialGesture.h>
#include <viewer/DocumentViewer.h>

// What the hand does with the protractor. Dragged by its middle, it moves; a tap there closes it. The ring turns the
// second ruler; a tap on it changes between coarse and fine steps.
class RadialDialCode : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(IProtractor* protractor READ protractor WRITE setProtractor NOTIFY protractorChanged REQUIRED)
    Q_PROPERTY(DocumentViewer* viewer READ viewer WRITE setViewer NOTIFY viewerChanged REQUIRED)
    Q_PROPERTY(QQuickItem* desk MEMBER _desk NOTIFY partsChanged REQUIRED) // on which it is moved
    Q_PROPERTY(QQuickItem* menu MEMBER _menu NOTIFY partsChanged REQUIRED) // of tools, which may lie over it
    Q_PROPERTY(QQuickItem* container MEMBER _container NOTIFY partsChanged REQUIRED) // all of it but the desk
    Q_PROPERTY(QQuickItem* inset MEMBER _inset NOTIFY partsChanged REQUIRED) // its middle
    Q_PROPERTY(QQuickItem* ring MEMBER _ring NOTIFY partsChanged REQUIRED)

    PROPERTY(QPointF, place, setPlace) // of the container
    PROPERTY(double, degrees, setDegrees) // from the level ruler to the other one, counter-clockwise
    PROPERTY(QString, label, setLabel) // the smaller one of the two angles
    PROPERTY(bool, isFaded, setIsFaded) // for the page below

public:
    RadialDialCode() : NotifyBase(Owner::Markup) { }

    ~RadialDialCode() override;

    IProtractor* protractor() const { return _protractor; }
    void setProtractor(IProtractor* protractor);
    DocumentViewer* viewer() const { return _viewer; }
    void setViewer(DocumentViewer* viewer);

    Q_INVOKABLE void load(); // once all parts are there

    Q_SIGNAL void protractorChanged();
    Q_SIGNAL void viewerChanged();
    Q_SIGNAL void partsChanged();

private:
    struct TapListener : PointerListener {
        std::function<void()> onTap;
        bool tapped(const PointerSample&) override { return onTap(), true; }
        bool doubleTapped(const PointerSample& tap) override { return tapped(tap); }
    };

    Rectangle2D shownBounds() const;
    void followBounds();
    void comeOutOfMenu();
    void updateRotationVisual();
    std::vector<Line2D> findRulers(const QQuickItem& item) const;

    QPointer<IProtractor> _protractor;
    QPointer<DocumentViewer> _viewer;
    QPointer<QQuickItem> _desk;
    QPointer<QQuickItem> _menu;
    QPointer<QQuickItem> _container;
    QPointer<QQuickItem> _inset;
    QPointer<QQuickItem> _ring;

    const std::shared_ptr<RadialDialStroke> _stroke = std::make_shared<RadialDialStroke>();
    std::optional<DragGesture> _insetDrag;
    std::optional<DialGesture> _dial;
    TapListener _insetTap;
    TapListener _ringTap;
    std::vector<Subscription> _subscriptions;
};
