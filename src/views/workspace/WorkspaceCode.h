#pragma once

#include <presentation/workspace/WorkspaceViewModel.h>

#include <QDeadlineTimer>
#include <QPointer>
#include <QQuickItem>
#include <QQuickWindow>
#include <QTimer>
#include <QUrl>

// What the workspace does beside showing its regions: it hears of every pointer in the window, whoever takes it.
//
// Controls that fade show while it is awake: until nothing has moved and no page was turned for three seconds. What
// works on the page does not wake it.
class WorkspaceCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(WorkspaceViewModel* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)
    Q_PROPERTY(QQuickItem* menu READ menu WRITE setMenu NOTIFY menuChanged REQUIRED) // a press elsewhere closes it
    Q_PROPERTY(QQuickItem* pages MEMBER _pages) // what one writes on
    Q_PROPERTY(bool isAwake READ isAwake NOTIFY isAwakeChanged)

public:
    WorkspaceCode();

    WorkspaceViewModel* viewModel() const { return _viewModel; }
    void setViewModel(WorkspaceViewModel* viewModel);
    QQuickItem* menu() const { return _menu; }
    void setMenu(QQuickItem* menu);

    bool isAwake() const { return _idle.isActive(); }
    Q_INVOKABLE void stayAwake();

    // The menu's panel has closed: the keys are the document's again, unless somebody is on the way with Tab.
    Q_INVOKABLE void returnKeys();
    // Closes what lies in front: an open panel of the menu, or else the screen above the documents.
    Q_INVOKABLE void leave();

    // Of what is dragged over the window, the documents count.
    Q_INVOKABLE bool canDrop(const QList<QUrl>& urls) const { return !documents(urls).isEmpty(); }
    Q_INVOKABLE void drop(const QList<QUrl>& urls);

    Q_SIGNAL void isAwakeChanged();
    Q_SIGNAL void viewModelChanged();
    Q_SIGNAL void menuChanged();

private:
    static QStringList documents(const QList<QUrl>& urls); // their paths
    void watchWindow();
    bool eventFilter(QObject* window, QEvent* event) override;
    void rest();
    bool isWorking(const QEvent& event) const; // a pen's or a finger's
    bool noticePress(const QPointerEvent& event); // true: it works on a page
    // Each answers whether the touch is kept from the pages.
    bool beginTouch(const QTouchEvent& event);
    bool endTouch(bool isLifted);
    bool holdBack(const QMouseEvent& press); // true: until one knows whether it is a click or a drag
    bool isBesideMenu(const QPointF& press) const; // and the menu is open
    void closeMenu();
    bool leavesDots() const; // the tool in hand
    void passOnDrag(const QMouseEvent& move);
    bool isOnPages(const QPointF& press) const;

    QPointer<WorkspaceViewModel> _viewModel;
    QTimer _idle;
    QPointer<QQuickItem> _menu;
    QPointer<QQuickItem> _pages;
    QPointer<QQuickWindow> _window;
    // While another window has the keys, and for the time of a double click after that and after the menu has closed.
    QDeadlineTimer _onlyDragsWrite{0};
    std::unique_ptr<QMouseEvent> _heldPress; // until it is a click or a drag
    bool _isFingerForMenu = false; // closes it when it is lifted
    bool _isTouchTaken = false; // from the pages, with all fingers that follow: the second one would write
};
