#include <context/analytics/IAnalytics.h>
#include <context/settings/ISettings.h>
#include <context/tools/ToolsController.h>

namespace {

struct ToolDefault {
    ToolType type;
    float opacity;
    float thickness;
    ColorComponents color;
};

using namespace ColorPalette;

constexpr ToolDefault toolDefaults[] = {
    {ToolType::LineSelect, 1, 0, black},
    {ToolType::TextSelect, 1, 0, black},
    {ToolType::GroupSelect, 1, 0, black},
    {ToolType::MeasureCalibration, 1, 0, black},
    {ToolType::NoteInsert, 1, 0, black},
    {ToolType::SoundInsert, 1, 0, black},
    {ToolType::Bookmark, 1, 0, black},
    {ToolType::Undo, 1, 0, black},
    {ToolType::Redo, 1, 0, black},
    {ToolType::ImageInsertFromFile, 1, 0, black},
    {ToolType::ImageInsertFromCamera, 1, 0, black},
    {ToolType::Signature, 1, 0.5F, black},
    {ToolType::TextInsert, 1, 12, black},
    {ToolType::Pen1, 1, 2, black},
    {ToolType::Pen2, 0.4F, 12, yellow},
    {ToolType::ShapeArrow, 1, 5, black},
    {ToolType::ShapeEllipse, 1, 5, blue},
    {ToolType::ShapeLine, 1, 3, green},
    {ToolType::ShapeRectangleCloud, 1, 3, red},
    {ToolType::ShapeRectangle, 1, 3, red},
    {ToolType::TextHighlight, 1, 1, yellow},
    {ToolType::TextSquiggly, 1, 1, red},
    {ToolType::TextUnderline, 1, 1, red},
    {ToolType::TextStrikeout, 1, 1, red},
    {ToolType::TextReviewEraser, 1, 0, red},
    {ToolType::Pan, 0, 0, black},
    {ToolType::Eraser, 0, 10, lightGray},
    {ToolType::LaserPen, 0.4F, 2, red},
    {ToolType::ShapePolygon, 1, 5, red},
    {ToolType::MeasureLinear, 1, 1, red},
    {ToolType::MeasureAreaRectangle, 1, 1, red},
    {ToolType::MeasureAreaPolygon, 1, 1, red},
};

constexpr ToolDefault firstFavourites[] = {
    {ToolType::Undo, 1, 0, black},
    {ToolType::Pen1, 1, 2, black},
    {ToolType::Pen2, 0.4F, 12, yellow},
};

std::shared_ptr<Tool> create(const ToolDefault& tool)
{
    return Tool::createNew(tool.type, tool.opacity, tool.thickness, tool.color);
}

template <class Tools, class Key> std::shared_ptr<Tool> findTool(const Tools& tools, Key Tool::* member, const Key& key)
{
    const auto found = std::ranges::find_if(tools, [&](const auto& tool) { return (*tool).*member == key; });
    return found == tools.end() ? nullptr : *found;
}

// Marks of text are as thick as the text wants them. True when the tool changed.
bool tryUpgradeTool(Tool& tool)
{
    return isTextReview(tool.type) && tool.type != ToolType::TextReviewEraser && tool.thickness.set(1);
}

// Each type is there once. True when the list changed.
bool ensureTool(ObservableCollectionX<std::shared_ptr<Tool>>& tools, const ToolDefault& defaults)
{
    const auto tool = findTool(tools, &Tool::type, defaults.type);
    if (!tool) {
        tools.add(create(defaults));
        return true;
    }
    bool isChanged = tryUpgradeTool(*tool);
    for (int i = tools.count() - 1; tools.at(i) != tool; --i) {
        if (tools.at(i)->type != defaults.type)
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

void checkSelectable(ToolType type, const char* name)
{
    Guard::isInRange(!isSingleAction(type), name, "Cannot select a single action type.");
}

} // namespace

Task<> ToolsController::onInitialize()
{
    _availableTools.emplace(serviceFactory().localStorage(), "AvailableTools.json");
    _favouriteTools.emplace(serviceFactory().roamingStorage(), "FavouriteTools.json");
    _signatures.emplace(serviceFactory().localStorage(), "Signatures.json");
    // Without a list that cannot be read the user has the others, and the tools of a new installation.
    co_await initializeTools();
    co_await initializeFavourites();
    co_await withNotedFailure(load(*_signatures));
    initializeCurrentTool();
}

Task<> ToolsController::initializeTools()
{
    co_await withNotedFailure(load(*_availableTools));
    const auto list = co_await _availableTools->write();
    bool isChanged = false;
    for (const ToolDefault& tool : toolDefaults)
        isChanged |= ensureTool(list.items, tool);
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
    co_await withNotedFailure(load(*_favouriteTools));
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
    for (const ToolDefault& tool : firstFavourites)
        co_await addFavourite(tool.type, tool.opacity, tool.thickness, tool.color);
}

void ToolsController::initializeCurrentTool()
{
    ISettings& settings = context().settings();
    const QUuid lastId = settings.lastToolId.value();
    ToolPtr tool = findTool(*_availableTools, &Tool::id, lastId);
    if (!tool)
        tool = findTool(*_favouriteTools, &Tool::id, lastId);
    if (!tool || isSingleAction(tool->type))
        tool = findTool(
            *_availableTools, &Tool::type, settings.useTouchToAnnotate.value() ? ToolType::Pan : ToolType::Pen1);
    setCurrentTool(tool);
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
    // Remembered before anybody hears of it: they may select another one in its place.
    context().settings().lastToolId.set(tool->id);
    context().analytics().trackToolSelection(tool);
    _currentTool.set(std::move(tool));
}

void ToolsController::selectTool(ToolPtr tool)
{
    throwIfNotInitialized();
    checkSelectable(tool->type, "tool");
    const bool isKnown = _availableTools->items().contains(tool) || _favouriteTools->items().contains(tool);
    Guard::isInRange(isKnown || tool == _currentTool.value(), "tool", "Tool not found in available set of tools");
    setCurrentTool(std::move(tool));
}

ITools::ToolPtr ToolsController::selectTool(ToolType type)
{
    throwIfNotInitialized();
    checkSelectable(type, "type");
    const ToolPtr tool = findTool(*_availableTools, &Tool::type, type);
    Guard::isInRange(tool != nullptr, "type", "Tool not found");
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

// The changes below do not wait for their writing, which lets a second pass first.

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
    const ToolPtr twin = findTool(*_favouriteTools, &Tool::type, tool->type);
    if (twin && isUnique(tool->type))
        co_return ToolResponse(ContextResponseType::AlreadyExists, twin);
    co_return co_await addFavourite(tool->type, tool->opacity.value(), tool->thickness.value(), tool->color.value());
}

Task<ITools::ToolResponse> ToolsController::addFavourite(ToolType type)
{
    throwIfNotInitialized();
    const ToolPtr tool = findTool(*_availableTools, &Tool::type, type);
    Guard::isInRange(tool != nullptr, "type", "Tool not found");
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
    Guard::isValid(signature->path.stroke != ColorComponents(), "Path must have a solid color.");
    co_await _signatures->add(std::move(signature));
    _signatures->save().forget();
    co_return ContextResponseType::Successful;
}

Task<ContextResponse> ToolsController::removeSignature(std::shared_ptr<Signature> signature)
{
    throwIfNotInitialized();
    co_await _signatures->remove(std::move(signature));
    _signatures->save().forget();
    co_return ContextResponseType::Successful;
}
