#pragma once

#include <presentation/workspace/WorkspaceViewModel.h>

#include <QDeadlineTimer>
#include <QPointer>
#include <QQuickItem>
#include <QQuickWindow>
#include <QTimer>
#include <QUrl>

// Handles pointer events of the whole window before its items receive them.
//
// Controls that fade out are visible while `isAwake`. This ends three seconds after the pointer has last moved or the
// page has last changed, or as soon as the user presses a pen or finger on a page to use a tool.
class WorkspaceCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(WorkspaceViewModel* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)
    Q_PROPERTY(QQuickItem* menu READ menu WRITE setMenu NOTIFY menuChanged REQUIRED) // closed by a press outside of it
    Q_PROPERTY(QQuickItem* pages MEMBER _pages) // the document view
    Q_PROPERTY(bool isAwake READ isAwake NOTIFY isAwakeChanged)

public:
    WorkspaceCode();

    WorkspaceViewModel* viewModel() const { return _viewModel; }
    void setViewModel(WorkspaceViewModel* viewModel);
    QQuickItem* menu() const { return _menu; }
    void setMenu(QQuickItem* menu);

    bool isAwake() const { return _idle.isActive(); }

    // Call it when the panel of the menu was closed. Returns the focus to the document, unless the user is navigating
    // with Tab.
    Q_INVOKABLE void returnFocus();
    // Closes the open panel of the menu or, if none is open, the screen that covers the document, such as the settings.
    Q_INVOKABLE void closeFrontmost();

    // Whether there is a document among the dragged files. `drop` opens only documents.
    Q_INVOKABLE bool canDrop(const QList<QUrl>& urls) const { return !documents(urls).isEmpty(); }
    Q_INVOKABLE void drop(const QList<QUrl>& urls);

    Q_SIGNAL void isAwakeChanged();
    Q_SIGNAL void viewModelChanged();
    Q_SIGNAL void menuChanged();

private:
    static QStringList documents(const QList<QUrl>& urls); // paths of the PDF files
    void watchWindow();
    bool eventFilter(QObject* window, QEvent* event) override;
    void stayAwake();
    void fadeControls();
    bool isToolInput(const QEvent& event) const;
    bool onPress(const QPointerEvent& event); // returns whether the current tool handles this press on a page
    // Both functions return whether the touch is withheld from the pages.
    bool beginTouch(const QTouchEvent& event);
    bool endTouch(bool isReleased);
    bool delayPress(const QMouseEvent& press); // whether the press is delayed until it is known to be a click or a drag
    bool isOutsideMenu(const QPointF& press) const; // whether the menu is open, and the press is outside of it
    void closeMenu();
    bool changesPageOnClick() const;
    void sendDelayedPress(const QMouseEvent& move);
    bool isOnPages(const QPointF& press) const;

    QPointer<WorkspaceViewModel> _viewModel;
    QTimer _idle;
    QPointer<QQuickItem> _menu;
    QPointer<QQuickItem> _pages;
    QPointer<QQuickWindow> _window;
    // Until this expires, clicks do not draw on the page, only drags do. It never expires while another window has the
    // focus. When this window gets the focus, or a click closes the menu, it is set to the duration of a double click.
    QDeadlineTimer _ignoreClicksUntil{0};
    std::unique_ptr<QMouseEvent> _delayedPress; // delayed until it is known to be a click or a drag
    bool _closesMenuOnRelease = false; // whether the menu closes when the user lifts the finger
    // Whether the pages do not receive the current touch, because it closes the menu. This includes further fingers
    // that touch the screen meanwhile, which would otherwise draw.
    bool _isTouchWithheld = false;
};
