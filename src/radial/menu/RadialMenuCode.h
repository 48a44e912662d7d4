#pragma once

#include <radial/menu/RadialMenuTable.h>
#include <radial/menu/RadialMenuTheme.h>
#include <toolkit/FlickAndBounce.h>
#include <toolkit/PointerHub.h>

// One of the eight places on a page, 45 degrees apart: what stands there now.
class RadialButton : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the radial menu.")
    Q_PROPERTY(int angle MEMBER angle CONSTANT)
    PROPERTY(bool, isShown, setIsShown)
    PROPERTY(bool, isExpandable, setIsExpandable)
    PROPERTY(QString, label, setLabel)
    PROPERTY(QString, icon, setIcon) // none: a colour to choose
    PROPERTY(QColor, iconForegroundColor, setIconForegroundColor) // where it stands on no colour of its own
    PROPERTY(QColor, iconBackgroundColor, setIconBackgroundColor, Qt::transparent)
    PROPERTY(QString, tip, setTip) // the tool's value
    PROPERTY(bool, isNumeric, setIsNumeric) // which can be typed here
    PROPERTY(bool, isActive, setIsActive)
    PROPERTY(bool, leadsToTool, setLeadsToTool) // the ring beside it does: the tool in hand stands on a page behind

public:
    explicit RadialButton(int angle) : angle(angle) { }

    const int angle;

    Q_SIGNAL void typing(); // the user wants to type the value
};

// One of the twenty places on a ring of values.
class RadialStep : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the radial menu.")
    Q_PROPERTY(int angle MEMBER angle CONSTANT)
    PROPERTY(int, value, setValue) // 0: nothing stands here
    PROPERTY(bool, isActive, setIsActive)

public:
    explicit RadialStep(int angle) : angle(angle) { }

    const int angle;
};

// What the radial menu shows, and what its buttons do. It keeps a tool of its own: the one that was last taken through
// it. The pages with colours and sizes are about that one, and take it in hand again.
//
// Pages lie on a stack that outlives closing. All that they show follows the tools.
class RadialMenuCode : public NotifyBase, public PointerListener {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(FlickAndBouncePanel* panel READ panel WRITE setPanel NOTIFY panelChanged REQUIRED) // what floats
    Q_PROPERTY(QQuickItem* pages READ pages WRITE setPages NOTIFY pagesChanged REQUIRED) // where two taps call it
    Q_PROPERTY(WorkspaceViewModel* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)
    Q_PROPERTY(RadialMenuTheme theme READ theme NOTIFY viewModelChanged)
    PROPERTY(bool, isOpen, setIsOpen)
    PROPERTY(int, closingMs, setClosingMs, 200)
    PROPERTY(QString, toolIcon, setToolIcon) // of the tool in hand, whoever gave it
    PROPERTY(QColor, toolColor, setToolColor, Qt::transparent) // none: it draws with no colour

    PROPERTY(RadialPages::RadialPage, page, setPage)
    PROPERTY(bool, canGoBack, setCanGoBack)
    LIST(std::shared_ptr<RadialButton>, buttons)
    LIST(std::shared_ptr<RadialStep>, steps)
    Q_PROPERTY(bool isMeter READ isMeter NOTIFY pageChanged) // a ring of values instead of buttons
    PROPERTY(bool, isNeedleShown, setIsNeedleShown)
    PROPERTY(double, needleAngle, setNeedleAngle)

public:
    RadialMenuCode();

    FlickAndBouncePanel* panel() const { return _panel; }
    void setPanel(FlickAndBouncePanel* panel);
    QQuickItem* pages() const { return _pages; }
    void setPages(QQuickItem* pages);
    WorkspaceViewModel* viewModel() const { return _viewModel; }
    void setViewModel(WorkspaceViewModel* viewModel);
    RadialMenuTheme theme() const;
    bool isMeter() const { return !RadialMeter::values(page()).empty(); }

    Q_INVOKABLE void open();
    Q_INVOKABLE void close(int milliseconds = 200);
    Q_INVOKABLE void tapCentre(); // opens the menu, leads back, and closes it from the first page

    // Of what shrinks away, nothing reacts any more.
    Q_INVOKABLE void press(RadialButton* button) noexcept; // a finger comes down; `tap` follows when it is lifted
    Q_INVOKABLE void tap(RadialButton* button) noexcept;
    Q_INVOKABLE void expand(RadialButton* button) noexcept;
    Q_INVOKABLE void pick(RadialStep* step) noexcept;
    // What was not changed stays as exact as it is, and what is no number goes from the box.
    Q_INVOKABLE void type(RadialButton* button, const QString& text) noexcept;
    // What is typed counts, whatever the hand does next.
    Q_INVOKABLE void endTyping();

    // By two taps of a finger, if the user has chosen that.
    bool doubleTapped(const PointerSample& tap) override;

    Q_SIGNAL void panelChanged();
    Q_SIGNAL void pagesChanged();
    Q_SIGNAL void viewModelChanged();
    Q_SIGNAL void typingEnded(); // the keys belong to the document again

private:
    IAppContext& context() const;
    std::shared_ptr<Tool> findTool(ToolType type) const;
    std::shared_ptr<Tool> reviewTool() const;
    std::shared_ptr<Tool> getCurrentTool();

    void goTo(RadialPage page);
    void goBack();
    void selectTool(ToolType type);

    // One for each family of buttons.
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
    double currentValue() const; // of the tool, as the page on show counts

    QPointer<FlickAndBouncePanel> _panel;
    QPointer<QQuickItem> _pages;
    QPointer<WorkspaceViewModel> _viewModel;
    std::vector<Subscription> _toolChanges;
    std::vector<RadialPage> _navigation{RadialPage::TopMenu};
    std::shared_ptr<Tool> _currentTool; // null until one was taken through the menu
    std::map<RadialPage, ColorComponents> _shades; // which the user chose last of each colour
};
