#include <context/analytics/IAnalytics.h>
#include <context/settings/ISettings.h>
#include <context/tools/ToolKind.h>
#include <context/tools/ToolsController.h>
#include <services/ISystemService.h>

namespace {

// Favorites of a new installation.
constexpr ToolType firstFavourites[] = {ToolType::Undo, ToolType::Pen1, ToolType::Pen2};

std::shared_ptr<Tool> create(const ToolKind& kind)
{
    return Tool::createNew(kind.type, kind.opacity, kind.thickness, kind.color);
}

template <class Tools, class Key> std::shared_ptr<Tool> findTool(const Tools& tools, Key Tool::* member, const Key& key)
{
    const auto found = std::ranges::find_if(tools, [&](const auto& tool) { return (*tool).*member == key; });
    return found == tools.end() ? nullptr : *found;
}

// Resets the thickness of text markup tools to 1, because their marks adapt to the text. Returns whether the tool has
// changed.
bool tryUpgradeTool(Tool& tool)
{
    return ToolKind::has(tool.type, ToolKind::TextReview) && tool.type != ToolType::TextReviewEraser
        && tool.thickness.set(1);
}

// Ensures that the list contains exactly one tool of this type. Returns whether the list or the tool has changed.
bool ensureTool(ObservableCollection<std::shared_ptr<Tool>>& tools, const ToolKind& kind)
{
    const auto tool = findTool(tools, &Tool::type, kind.type);
    if (!tool) {
        tools.add(create(kind));
        return true;
    }
    bool isChanged = tryUpgradeTool(*tool);
    for (int i = tools.count() - 1; tools.at(i) != tool; --i) {
        if (tools.at(i)->type != kind.type)
            continue;
        tools.removeAt(i);
        isChanged = true;
    }
    return isChanged;
}

template <class T> Task<> load(DataCollection<T>& list)
{
    co_await list.load();
}

// Saves the signatures without a delay. On failure, calls `undo` and rethrows, so that the list matches the file.
Task<> saveOrUndo(DataCollection<Signature>& list, std::function<Task<>()> undo)
{
    std::exception_ptr failure;
    try {
        co_await list.saveNow();
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure)
        co_return;
    co_await undo();
    std::rethrow_exception(failure);
}

void checkSelectable(ToolType type, const char* name)
{
    Guard::isInRange(
        !ToolKind::has(type, ToolKind::SingleAction), name, QStringLiteral("Cannot select a single action type."));
}

} // namespace

Task<> ToolsController::onInitialize()
{
    _availableTools.emplace(serviceFactory().localStorage(), "AvailableTools.json");
    _favouriteTools.emplace(serviceFactory().roamingStorage(), "FavouriteTools.json");
    _signatures.emplace(serviceFactory().localStorage(), "Signatures.json");
    // If a list cannot be read, the others are still loaded, and missing tools are created with their defaults.
    co_await initializeTools();
    co_await initializeFavourites();
    co_await collectFailure(load(*_signatures));
    initializeCurrentTool();
    ISettings& settings = context().settings();
    _touchSettingChanged = settings.useTouchToAnnotate.changed.subscribe([&settings](bool, bool) {
        settings.isTouchToAnnotateChosenByUser.set(true);
        settings.isTouchToAnnotateAutomatic.set(false);
    });
}

Task<> ToolsController::initializeTools()
{
    co_await collectFailure(load(*_availableTools));
    const auto list = co_await _availableTools->write();
    bool isChanged = false;
    for (const ToolKind& kind : ToolKind::all())
        isChanged |= ensureTool(list.items, kind);
    const auto save = [this] { _availableTools->save().forget(); };
    if (isChanged)
        save();
    for (const ToolPtr& tool : list.items) {
        _toolChanges.push_back(tool->color.changed.subscribe([save](auto&&...) { save(); }));
        _toolChanges.push_back(tool->opacity.changed.subscribe([save](auto&&...) { save(); }));
        _toolChanges.push_back(tool->thickness.changed.subscribe([save](auto&&...) { save(); }));
    }
}

Task<> ToolsController::initializeFavourites()
{
    co_await collectFailure(load(*_favouriteTools));
    const auto list = co_await _favouriteTools->write();
    bool isChanged = false;
    for (const ToolPtr& tool : list.items)
        isChanged |= tryUpgradeTool(*tool);
    if (isChanged)
        _favouriteTools->save().forget();
    if (context().settings().timesLaunched.value() > 0)
        co_return;
    list.items.clear();
    context().attachPostInitializer([this] { return addFirstFavourites(); });
}

Task<> ToolsController::addFirstFavourites()
{
    for (const ToolType type : firstFavourites) {
        const ToolKind& kind = *ToolKind::find(type);
        co_await addFavourite(type, kind.opacity, kind.thickness, kind.color);
    }
}

void ToolsController::initializeCurrentTool()
{
    ISettings& settings = context().settings();
    const QUuid lastId = settings.lastToolId.value();
    ToolPtr tool = findTool(*_availableTools, &Tool::id, lastId);
    if (!tool)
        tool = findTool(*_favouriteTools, &Tool::id, lastId);
    if (tool && !ToolKind::has(tool->type, ToolKind::SingleAction))
        return setCurrentTool(tool);
    const bool prefersPen = isPenAvailable() && !settings.useTouchToAnnotate.value();
    tool = findTool(*_availableTools, &Tool::type, prefersPen ? ToolType::Pen1 : ToolType::Pan);
    context().analytics().trackToolSelection(tool);
    _currentTool.set(tool); // not stored in `lastToolId`, because the user has not chosen it
}

bool ToolsController::isPenAvailable() const
{
    return context().settings().userUsingPen.value() || context().systemInfo().hasPen();
}

void ToolsController::onPenUsed()
{
    ISettings& settings = context().settings();
    if (!_currentTool.value() || std::exchange(_isPenDetected, true))
        return;
    settings.userUsingPen.set(true);
    if (settings.isTouchToAnnotateAutomatic.value())
        settings.useTouchToAnnotate.set(false);
    if (settings.lastToolId.value().isNull())
        selectTool(ToolType::Pen1);
}

// Lets the user draw with a finger if the device has a touch screen, but no stylus. Otherwise, the selected tool would
// do nothing. Never overrides the user's own choice of `useTouchToAnnotate`.
void ToolsController::enableTouchWithoutPen(const Tool& tool)
{
    ISettings& settings = context().settings();
    if (tool.type == ToolType::Pan || settings.isTouchToAnnotateChosenByUser.value() || isPenAvailable()
        || !context().systemInfo().hasTouch())
        return;
    settings.useTouchToAnnotate.set(true);
    settings.isTouchToAnnotateAutomatic.set(true);
}

Task<> ToolsController::onSuspend()
{
    std::vector<Task<>> writes{_availableTools->flush(), _favouriteTools->flush(), _signatures->flush()};
    return all(std::move(writes));
}

void ToolsController::setCurrentTool(ToolPtr tool)
{
    if (tool == _currentTool.value())
        return;
    // Stored before the change is reported, because a listener may select another tool.
    context().settings().lastToolId.set(tool->id);
    context().analytics().trackToolSelection(tool);
    _currentTool.set(std::move(tool));
}

void ToolsController::selectTool(ToolPtr tool)
{
    throwIfNotInitialized();
    checkSelectable(tool->type, "tool");
    const bool isKnown = _availableTools->items().contains(tool) || _favouriteTools->items().contains(tool);
    Guard::isInRange(
        isKnown || tool == _currentTool.value(), "tool", QStringLiteral("Tool not found in available set of tools"));
    enableTouchWithoutPen(*tool);
    setCurrentTool(std::move(tool));
}

ITools::ToolPtr ToolsController::selectTool(ToolType type)
{
    throwIfNotInitialized();
    checkSelectable(type, "type");
    const ToolPtr tool = findTool(*_availableTools, &Tool::type, type);
    Guard::isInRange(tool != nullptr, "type", QStringLiteral("Tool not found"));
    enableTouchWithoutPen(*tool);
    setCurrentTool(tool);
    return tool;
}

const std::vector<ITools::ToolPtr>& ToolsController::getTools() const
{
    throwIfNotInitialized();
    return _availableTools->items().items();
}

const ITools::List<Tool>& ToolsController::getFavourites() const
{
    throwIfNotInitialized();
    return _favouriteTools->items();
}

// The functions for favorites do not await `save`, which is delayed so that several changes are written at once.

Task<ITools::ToolResponse> ToolsController::addFavourite(
    ToolType type, ProportionF opacity, UFloat thickness, ColorComponents color)
{
    throwIfNotInitialized();
    const ToolPtr tool = Tool::createNew(type, opacity, thickness, color);
    co_await _favouriteTools->add(tool);
    _favouriteTools->save().forget();
    co_return tool;
}

Task<ITools::ToolResponse> ToolsController::addFavourite(ToolPtr tool)
{
    throwIfNotInitialized();
    const ToolPtr existing = findTool(*_favouriteTools, &Tool::type, tool->type);
    if (existing && ToolKind::has(tool->type, ToolKind::Unique))
        co_return ToolResponse(ContextResponseType::AlreadyExists, existing);
    co_return co_await addFavourite(tool->type, tool->opacity.value(), tool->thickness.value(), tool->color.value());
}

Task<ITools::ToolResponse> ToolsController::addFavourite(ToolType type)
{
    throwIfNotInitialized();
    const ToolPtr tool = findTool(*_availableTools, &Tool::type, type);
    Guard::isInRange(tool != nullptr, "type", QStringLiteral("Tool not found"));
    co_return co_await addFavourite(tool);
}

Task<ContextResponse> ToolsController::moveFavourite(ToolPtr tool, int newIndex)
{
    throwIfNotInitialized();
    co_await _favouriteTools->moveItem(std::move(tool), newIndex);
    _favouriteTools->save().forget();
    co_return ContextResponseType::Successful;
}

Task<> ToolsController::removeFavourite(ToolPtr tool)
{
    throwIfNotInitialized();
    co_await _favouriteTools->remove(std::move(tool));
    _favouriteTools->save().forget();
}

const ITools::List<Signature>& ToolsController::signatures() const
{
    throwIfNotInitialized();
    return _signatures->items();
}

Task<ContextResponse> ToolsController::addSignature(std::shared_ptr<Signature> signature)
{
    throwIfNotInitialized();
    Guard::isNotNull(signature, "signature");
    Guard::isValid(signature->path.stroke != ColorComponents(), QStringLiteral("Path must have a solid color."));
    co_await _signatures->add(signature);
    const auto undo = [this, signature]() -> Task<> { co_await _signatures->remove(signature); };
    co_await saveOrUndo(*_signatures, undo);
    co_return ContextResponseType::Successful;
}

Task<ContextResponse> ToolsController::removeSignature(std::shared_ptr<Signature> signature)
{
    throwIfNotInitialized();
    const auto& items = _signatures->items();
    const auto found = std::ranges::find(items, signature);
    if (found == items.end())
        co_return ContextResponseType::Successful;
    const int index = static_cast<int>(found - items.begin());
    co_await _signatures->remove(signature);
    const auto undo = [this, signature, index] {
        return _signatures->insert(std::min(index, _signatures->count()), signature);
    };
    co_await saveOrUndo(*_signatures, undo);
    co_return ContextResponseType::Successful;
}
