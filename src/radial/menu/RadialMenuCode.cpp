#include <radial/menu/RadialMenuCode.h>

#include <context/ITranslation.h>
#include <context/tools/ITools.h>
#include <context/tools/ToolKind.h>
#include <drawing/Conversions.h>
#include <framework/Logger.h>
#include <radial/ToolSizes.h>
#include <toolkit/NumberEntry.h>

#include <QLocale>
#include <QQuickWindow>

using namespace RadialActions;

namespace {

QString print(double value)
{
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale.toString(std::round(value * 10) / 10, 'g', 6);
}

// Whether an icon of this color would be hard to see on the white disc.
bool isTooLight(const QColor& color)
{
    return qGray(color.rgb()) > 150;
}

template <class Action> bool does(const RadialRow& row)
{
    return std::holds_alternative<Action>(row.tap);
}

} // namespace

RadialMenuCode::RadialMenuCode() : NotifyBase(Owner::Qml)
{
    for (int angle = 0; angle < 360; angle += 45)
        buttons.add(makeShared<RadialButton>(angle));
    for (int angle = 0; angle < 360; angle += 18)
        steps.add(makeShared<RadialStep>(angle));
    connect(this, &RadialMenuCode::pageChanged, this, &RadialMenuCode::refreshBindings);
}

void RadialMenuCode::setPages(QQuickItem* pages)
{
    _pages = pages;
    Q_EMIT pagesChanged();
    PointerHub::listen(*pages, *this);
}

void RadialMenuCode::setViewModel(WorkspaceViewModel* viewModel)
{
    _viewModel = viewModel;
    Q_EMIT viewModelChanged();
    const auto refresh = [this](const auto&...) { refreshBindings(); };
    _toolChanges.clear();
    _toolChanges.push_back(context().tools().currentTool().changed.subscribe(refresh));
    for (const auto& tool : context().tools().getTools()) {
        _toolChanges.push_back(tool->thickness.changed.subscribe(refresh));
        _toolChanges.push_back(tool->opacity.changed.subscribe(refresh));
        _toolChanges.push_back(tool->color.changed.subscribe(refresh));
    }
    constexpr quint32 startsToLearn = 5; // during the first launches, the menu is open, so that new users find it
    auto& settings = context().settings();
    if (settings.isRadialMenuOpen.value() || settings.timesLaunched.value() < startsToLearn)
        open();
    else
        refreshBindings(); // a closed menu also shows the icon of the current tool
}

RadialMenuTheme RadialMenuCode::theme() const
{
    return _viewModel ? ThemeController::current(context()) : ThemeController::original();
}

IAppContext& RadialMenuCode::context() const
{
    return _viewModel->presentation().context;
}

void RadialMenuCode::open()
{
    refreshBindings();
    setIsOpen(true);
    context().settings().isRadialMenuOpen.set(true);
}

void RadialMenuCode::close(int milliseconds)
{
    setClosingMs(milliseconds);
    setIsOpen(false);
    context().settings().isRadialMenuOpen.set(false);
}

void RadialMenuCode::tapCentre()
{
    endTyping();
    if (!isOpen())
        open();
    else if (canGoBack())
        goBack();
    else
        close();
}

bool RadialMenuCode::doubleTapped(const PointerSample& tap)
{
    const bool isWanted = context().settings().doubleTapAction.value() == DoubleTapAction::Menu;
    if (!isWanted || tap.type != PointerType::Touch || !_panel->isVisible())
        return false;
    close(0);
    const Point2D offset = tap.relativeTo(*_panel).point - toPortable(_panel->boundingRect().center());
    const QPointF target = _panel->nearestTo(_panel->offset() + toQt(offset));
    _panel->moveTo(target.x(), target.y());
    open();
    return true;
}

void RadialMenuCode::goTo(RadialPage page)
{
    _navigation.push_back(page);
    setCanGoBack(true);
    setPage(page);
}

void RadialMenuCode::goBack()
{
    _navigation.pop_back();
    setCanGoBack(_navigation.size() > 1);
    setPage(_navigation.back());
}

std::shared_ptr<Tool> RadialMenuCode::findTool(ToolType type) const
{
    const auto& tools = context().tools().getTools();
    const auto found = std::ranges::find(tools, type, &Tool::type);
    return found == tools.end() ? nullptr : *found;
}

std::shared_ptr<Tool> RadialMenuCode::reviewTool() const
{
    const QUuid remembered = context().settings().textReviewMenuCurrent.value();
    for (const auto& tool : context().tools().getTools())
        if (tool->id == remembered && ToolKind::has(tool->type, ToolKind::TextReview))
            return tool;
    return findTool(ToolType::TextHighlight);
}

std::shared_ptr<Tool> RadialMenuCode::getCurrentTool()
{
    auto& tools = context().tools();
    const auto currentTool = tools.currentTool().value();
    if (!_currentTool) {
        Logger::write(
            SeverityLevel::Warning, QStringLiteral("Radial menu _currentTool was null. There must be a logic error."));
        _currentTool = currentTool;
    }
    if (_currentTool != currentTool)
        tools.selectTool(_currentTool);
    return _currentTool;
}

void RadialMenuCode::selectTool(ToolType type)
{
    _currentTool = context().tools().selectTool(type);
    if (ToolKind::has(type, ToolKind::TextReview))
        context().settings().textReviewMenuCurrent.set(_currentTool->id);
    refreshBindings();
}

void RadialMenuCode::press(RadialButton* button) noexcept
{
    const auto row = RadialRow::find(page(), button->angle);
    const auto* const command = row ? std::get_if<RunCommand>(&row->tap) : nullptr;
    if (isOpen() && command && command->isOnPress)
        runGuarded([&] { run(*row, *command); });
}

void RadialMenuCode::tap(RadialButton* button) noexcept
{
    endTyping();
    const auto row = RadialRow::find(page(), button->angle);
    const auto* const command = row ? std::get_if<RunCommand>(&row->tap) : nullptr;
    if (isOpen() && row && !(command && command->isOnPress))
        runGuarded([&] { std::visit([&](const auto& action) { run(*row, action); }, row->tap); });
}

void RadialMenuCode::expand(RadialButton* button) noexcept
{
    endTyping();
    const auto row = RadialRow::find(page(), button->angle);
    if (isOpen() && row)
        runGuarded([&] { std::visit([&](const auto& action) { run(*row, action); }, row->expand); });
}

void RadialMenuCode::run(const RadialRow& row, OpenOptions action)
{
    selectTool(std::get<SelectTool>(row.tap).type);
    goTo(action.page);
}

void RadialMenuCode::run(const RadialRow&, AddFavourite action)
{
    auto& tools = context().tools();
    if (action.type)
        tools.addFavourite(*action.type).forget();
    else if (const auto tool = tools.currentTool().value())
        tools.addFavourite(tool).forget();
    _viewModel->menuVM()->setIsFavouritesVisible(true);
}

void RadialMenuCode::run(const RadialRow& row, PickColor)
{
    const auto tool = getCurrentTool();
    if (!tool)
        return;
    const ColorComponents color = colorOf(row);
    if (page() != RadialPage::OptionsMenu)
        _shades[page()] = color;
    tool->color.set(color);
    refreshBindings();
}

void RadialMenuCode::run(const RadialRow&, PickSize)
{
    if (const auto tool = getCurrentTool())
        goTo(tool->type == ToolType::TextInsert ? RadialPage::TextSizeMenu : RadialPage::StrokeMenu);
}

void RadialMenuCode::pick(RadialStep* step) noexcept
{
    runGuarded([&] {
        const auto tool = isOpen() && step->value() > 0 ? getCurrentTool() : nullptr;
        if (!tool)
            return;
        if (page() == RadialPage::OpacityMenu)
            tool->opacity.set(float(step->value()) / 100);
        else
            tool->thickness.set(float(step->value()));
    });
}

void RadialMenuCode::endTyping()
{
    const auto* const window = _panel ? _panel->window() : nullptr;
    const auto* const focused = window ? window->activeFocusItem() : nullptr;
    if (focused && focused->flags() & QQuickItem::ItemAcceptsInputMethod && _panel->isAncestorOf(focused))
        Q_EMIT typingEnded();
}

void RadialMenuCode::type(RadialButton* button, const QString& text) noexcept
{
    runGuarded([&] {
        const auto typed = NumberEntry::read(text);
        // Not `getCurrentTool`, which would select this tool again, although the user may just have selected another
        // one.
        const auto& tool = _currentTool;
        if (tool && typed && text != button->tip())
            tool->thickness.set(float(std::clamp<double>(*typed, sizesOf(*tool).minimum, sizesOf(*tool).maximum)));
        Q_EMIT button->tipChanged();
    });
}

void RadialMenuCode::refreshBindings()
{
    for (const auto& button : buttons)
        refresh(*button);
    for (const auto& step : steps)
        refresh(*step);
    if (const auto tool = context().tools().currentTool().value()) {
        const ToolKind& kind = *ToolKind::find(tool->type);
        setToolIcon(QString::fromLatin1(kind.icon));
        setToolColor(kind.has(ToolKind::Coloured) ? toQt(tool->color.value()) : QColor(Qt::transparent));
    }
    const auto needle = RadialValues::angleOf(page(), currentValue());
    setIsNeedleShown(needle.has_value());
    if (needle)
        setNeedleAngle(*needle);
}

void RadialMenuCode::refresh(RadialButton& button)
{
    const auto row = RadialRow::find(page(), button.angle);
    const bool isSize = row && (does<PickSize>(*row) || does<TypeSize>(*row));
    button.setIsShown(row && (!isSize || isCurrentToolSized()));
    if (!button.isShown())
        return;
    const auto type = toolType(*row);
    const bool isText = _currentTool && _currentTool->type == ToolType::TextInsert;
    const QString icon = QString::fromLatin1(type ? ToolKind::find(*type)->icon : row->icon);
    const QColor color = toQt(colorOf(*row));
    const bool isTinted = (does<PickOpacity>(*row) || isSize) && !isTooLight(color);
    button.setIsExpandable(row->expand.index() != 0);
    button.setLabel(type ? context().translation().get(*type) : QString::fromLatin1(row->label));
    button.setIcon(!does<PickSize>(*row) ? icon : isText ? QStringLiteral("FontSize") : QStringLiteral("Stroke"));
    button.setIconForegroundColor(isTinted ? color : theme().iconForeground);
    button.setIconBackgroundColor(isTinted ? Qt::transparent : color);
    button.setTip(tipOf(*row));
    button.setIsNumeric(does<TypeSize>(*row));
    button.setIsActive(isActive(*row));
    button.setLeadsToTool(!button.isActive() && leadsToTool(*row));
}

void RadialMenuCode::refresh(RadialStep& step)
{
    const auto values = RadialValues::values(page());
    const auto isAtAngle = [&](int value) {
        return std::lround(*RadialValues::angleOf(page(), value)) % 360 == step.angle;
    };
    const auto value = std::ranges::find_if(values, isAtAngle);
    step.setValue(value == values.end() ? 0 : *value);
    step.setIsActive(step.value() > 0 && std::abs(currentValue() - step.value()) < 0.001);
}

std::optional<ToolType> RadialMenuCode::toolType(const RadialRow& row) const
{
    if (const auto* const select = std::get_if<SelectTool>(&row.tap))
        return select->type;
    if (const auto* const favourite = std::get_if<AddFavourite>(&row.tap))
        return favourite->type;
    return does<SelectReviewTool>(row) ? std::optional(reviewTool()->type) : std::nullopt;
}

// Returns the color that a button selects, or the color of its tool if that can be changed. Otherwise returns
// transparent.
ColorComponents RadialMenuCode::colorOf(const RadialRow& row) const
{
    if (does<PickColor>(row)) {
        const auto* const family = std::get_if<OpenPage>(&row.expand);
        if (!family)
            return row.color;
        const auto chosen = _shades.find(family->page);
        return chosen == _shades.end() ? RadialRow::find(family->page, 0)->color : chosen->second;
    }
    if (does<SelectReviewTool>(row))
        return reviewTool()->color.value();
    if (std::holds_alternative<OpenOptions>(row.expand))
        return findTool(*toolType(row))->color.value();
    const bool isAboutCurrentTool = does<PickOpacity>(row) || does<PickSize>(row);
    return isAboutCurrentTool && _currentTool ? _currentTool->color.value() : ColorPalette::transparent;
}

QString RadialMenuCode::tipOf(const RadialRow& row) const
{
    if (does<PickOpacity>(row))
        return _currentTool ? QString::number(std::lround(_currentTool->opacity.value() * 100)) : QString();
    if (does<PickSize>(row) || does<TypeSize>(row))
        return _currentTool ? print(_currentTool->thickness.value()) : QString();
    const auto type = toolType(row);
    return type && ToolKind::has(*type, ToolKind::Sized) ? print(findTool(*type)->thickness.value()) : QString();
}

bool RadialMenuCode::isActive(const RadialRow& row) const
{
    if (does<PickColor>(row))
        return _currentTool && colorOf(row) == _currentTool->color.value();
    const bool isTool = does<SelectTool>(row) || does<SelectReviewTool>(row);
    // Compares the tool and not only its type, because the current tool may be a favorite of the same type.
    return isTool && findTool(*toolType(row)) == context().tools().currentTool().value();
}

bool RadialMenuCode::leadsToTool(const RadialRow& row) const
{
    const auto* const link = std::get_if<OpenPage>(&row.expand);
    if (!link || does<PickColor>(row))
        return false;
    for (int angle = 0; angle < 360; angle += 45) {
        const auto next = RadialRow::find(link->page, angle);
        if (next && (isActive(*next) || leadsToTool(*next)))
            return true;
    }
    return false;
}

bool RadialMenuCode::isCurrentToolSized() const
{
    return !_currentTool || ToolKind::has(_currentTool->type, ToolKind::Sized);
}

double RadialMenuCode::currentValue() const
{
    if (!_currentTool)
        return 0;
    if (page() == RadialPage::OpacityMenu)
        return _currentTool->opacity.value() * 100;
    return _currentTool->thickness.value();
}
