#pragma once

#include <radial/menu/RadialMenuTable.h>
#include <radial/menu/RadialMenuTheme.h>
#include <toolkit/FlickAndBounce.h>
#include <toolkit/PointerHub.h>

// One of the eight buttons of the radial menu, which are 45 degrees apart. Its label, icon and action depend on the
// page of the menu.
class RadialButton : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the radial menu.")
    Q_PROPERTY(int angle MEMBER angle CONSTANT)
    PROPERTY(bool, isShown, setIsShown)
    PROPERTY(bool, isExpandable, setIsExpandable)
    PROPERTY(QString, label, setLabel)
    PROPERTY(QString, icon, setIcon) // empty if the button offers a color
    PROPERTY(QColor, iconForegroundColor, setIconForegroundColor) // only used without a background color
    PROPERTY(QColor, iconBackgroundColor, setIconBackgroundColor, Qt::transparent)
    PROPERTY(QString, tip, setTip) // value of the tool, such as its thickness
    PROPERTY(bool, isNumeric, setIsNumeric) // shows a text box in which the value can be typed
    PROPERTY(bool, isActive, setIsActive)
    PROPERTY(bool, leadsToTool, setLeadsToTool) // the current tool is on the menu page that the ring segment opens

public:
    explicit RadialButton(int angle) : angle(angle) { }

    const int angle;

    Q_SIGNAL void typing(); // emitted when the text box should get the focus
};

// One of the twenty positions on the outer ring, on menu pages that offer values such as sizes.
class RadialStep : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the radial menu.")
    Q_PROPERTY(int angle MEMBER angle CONSTANT)
    PROPERTY(int, value, setValue) // 0 if the position is empty
    PROPERTY(bool, isActive, setIsActive)

public:
    explicit RadialStep(int angle) : angle(angle) { }

    const int angle;
};

// Content and actions of the radial menu. The menu has a current tool of its own, which is the one that was last
// selected in the menu. Menu pages with colors and sizes change that tool, and make it the program's current tool
// again.
//
// The menu pages form a navigation stack, which is kept when the menu closes. They are updated when a tool changes.
class RadialMenuCode : public NotifyBase, public PointerListener {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(FlickAndBouncePanel* panel MEMBER _panel NOTIFY panelChanged REQUIRED) // item that shows the menu
    // A double tap on this item opens the menu, if the user has chosen that in the settings.
    Q_PROPERTY(QQuickItem* pages READ pages WRITE setPages NOTIFY pagesChanged REQUIRED)
    Q_PROPERTY(WorkspaceViewModel* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)
    Q_PROPERTY(RadialMenuTheme theme READ theme NOTIFY viewModelChanged)
    PROPERTY(bool, isOpen, setIsOpen)
    PROPERTY(int, closingMs, setClosingMs, 200)
    PROPERTY(QString, toolIcon, setToolIcon) // icon of the program's current tool
    PROPERTY(QColor, toolColor, setToolColor, Qt::transparent) // transparent if the tool has no color

    PROPERTY(RadialPages::RadialPage, page, setPage)
    PROPERTY(bool, canGoBack, setCanGoBack)
    LIST(std::shared_ptr<RadialButton>, buttons)
    LIST(std::shared_ptr<RadialStep>, steps)
    Q_PROPERTY(bool hasValueRing READ hasValueRing NOTIFY pageChanged) // the page has a ring of values, not buttons
    PROPERTY(bool, isNeedleShown, setIsNeedleShown)
    PROPERTY(double, needleAngle, setNeedleAngle)

public:
    RadialMenuCode();

    QQuickItem* pages() const { return _pages; }
    void setPages(QQuickItem* pages);
    WorkspaceViewModel* viewModel() const { return _viewModel; }
    void setViewModel(WorkspaceViewModel* viewModel);
    RadialMenuTheme theme() const;
    bool hasValueRing() const { return !RadialValues::values(page()).empty(); }

    Q_INVOKABLE void open();
    Q_INVOKABLE void close(int milliseconds = 200);
    Q_INVOKABLE void tapCentre(); // opens the menu, goes back, or closes the menu on its first page

    // The next four functions do nothing during the closing animation. Call `press` when a mouse button or the pen is
    // pressed. For a touch, call it at the end, just before `tap`, because the touch may be a resting palm.
    Q_INVOKABLE void press(RadialButton* button) noexcept;
    Q_INVOKABLE void tap(RadialButton* button) noexcept;
    Q_INVOKABLE void expand(RadialButton* button) noexcept;
    Q_INVOKABLE void pick(RadialStep* step) noexcept;
    // Sets the value of the tool to a typed number. Ignores an unchanged text, because the value may be more precise
    // than its text. Text that is not a number is replaced with the current value.
    Q_INVOKABLE void type(RadialButton* button, const QString& text) noexcept;
    // Takes the focus away from the text box, so that the typed number is applied.
    Q_INVOKABLE void endTyping();

    // Opens the menu where the user has double-tapped with a finger, if that is the action chosen in the settings.
    bool doubleTapped(const PointerSample& tap) override;

    Q_SIGNAL void panelChanged();
    Q_SIGNAL void pagesChanged();
    Q_SIGNAL void viewModelChanged();
    Q_SIGNAL void typingEnded(); // the document should get the focus back

private:
    IAppContext& context() const;
    std::shared_ptr<Tool> findTool(ToolType type) const;
    std::shared_ptr<Tool> reviewTool() const;
    std::shared_ptr<Tool> getCurrentTool();

    void goTo(RadialPage page);
    void goBack();
    void selectTool(ToolType type);

    // One overload for each alternative of `RadialAction`.
    void run(const RadialRow&, std::monostate) { }
    void run(const RadialRow&, RadialActions::SelectTool action) { selectTool(action.type); }
    void run(const RadialRow&, RadialActions::SelectReviewTool) { selectTool(reviewTool()->type); }
    void run(const RadialRow&, RadialActions::OpenPage action) { goTo(action.page); }
    void run(const RadialRow& row, RadialActions::OpenOptions action);
    void run(const RadialRow&, RadialActions::RunCommand action) { (_viewModel->*action.command).execute(); }
    void run(const RadialRow&, RadialActions::AddFavourite action);
    void run(const RadialRow& row, RadialActions::PickColor);
    void run(const RadialRow&, RadialActions::PickOpacity) { goTo(RadialPage::OpacityMenu); }
    void run(const RadialRow&, RadialActions::PickSize);
    void run(const RadialRow& row, RadialActions::TypeSize) { Q_EMIT buttons.at(row.angle / 45)->typing(); }

    void refreshBindings();
    void refresh(RadialButton& button);
    void refresh(RadialStep& step);
    std::optional<ToolType> toolType(const RadialRow& row) const;
    ColorComponents colorOf(const RadialRow& row) const;
    QString tipOf(const RadialRow& row) const;
    bool isActive(const RadialRow& row) const;
    bool leadsToTool(const RadialRow& row) const;
    bool isCurrentToolSized() const;
    double currentValue() const; // opacity in percent on the menu page for opacity, otherwise thickness in points

    QPointer<FlickAndBouncePanel> _panel;
    QPointer<QQuickItem> _pages;
    QPointer<WorkspaceViewModel> _viewModel;
    std::vector<Subscription> _toolChanges;
    std::vector<RadialPage> _navigation{RadialPage::TopMenu};
    std::shared_ptr<Tool> _currentTool; // null until a tool was selected in the menu
    std::map<RadialPage, ColorComponents> _shades; // last color that was selected on each page of shades
};
