#include <platform/RadialService.h>

using namespace std::chrono_literals;

namespace {

struct ItemKind {
    int type; // `IRadialService::ItemType`
    const char* icon;
    double resolutionInDegrees; // per step
};
constexpr ItemKind kinds[] = {
    {IRadialService::Protractor, "Protractor", 1},
    {IRadialService::Opacity, "Opacity", 5},
    {IRadialService::Thickness, "Stroke", 5},
    {IRadialService::GridOverlay, "PatternGridLarge", 20},
    {IRadialService::PageRotation, "RotateRight", 5},
};

} // namespace

RadialServiceItem::RadialServiceItem(QString label, QString icon, Angle resolution, int position)
    : _label(std::move(label)), _icon(std::move(icon)), _resolution(resolution), _position(position)
{
    Guard::isPositive(resolution.radians, "resolution");
}

std::shared_ptr<RadialServiceItem> RadialServiceItem::create(int type, const QString& label)
{
    const auto* const kind = std::ranges::find(kinds, type, &ItemKind::type);
    Guard::isInRange(kind != std::end(kinds), "type", QStringLiteral("There is no such type of menu item."));
    return std::make_shared<RadialServiceItem>(
        label, QString::fromLatin1(kind->icon), Angle::fromDegrees(kind->resolutionInDegrees), type);
}

RadialService::RadialService(std::vector<std::shared_ptr<IRotaryDial>> devices, ItemFactory itemFactory)
    : _itemFactory(std::move(itemFactory)), _devices(std::move(devices))
{
    for (const auto& device : _devices)
        subscribeTo(*device);
    _longPress.setSingleShot(true);
    _longPress.setInterval(500ms);
    QObject::connect(&_longPress, &QTimer::timeout, &_longPress, [this] { runGuarded([this] { onLongPress(); }); });
    _idle.setSingleShot(true);
    _idle.setInterval(6s);
    QObject::connect(&_idle, &QTimer::timeout, &_idle, [this] { runGuarded([this] { setHighlighted(-1); }); });
}

void RadialService::subscribeTo(IRotaryDial& device)
{
    const auto forwardContact = [this](const Event<const Rectangle2D&>& event) {
        return [this, &event](const Rectangle2D& area) {
            _position = area.center();
            event(area);
        };
    };
    _subscriptions.push_back(device.controlAcquired.subscribe([this] { onControlAcquired(); }));
    _subscriptions.push_back(device.turned.subscribe([this](int steps) { onTurned(steps); }));
    _subscriptions.push_back(device.pressed.subscribe([this](bool isPressed) { onPressed(isPressed); }));
    _subscriptions.push_back(device.contactStarted.subscribe(forwardContact(contactStarted)));
    _subscriptions.push_back(device.contactChanged.subscribe(forwardContact(contactChanged)));
    _subscriptions.push_back(device.contactLost.subscribe([this] {
        _position = {};
        contactLost();
    }));
}

std::shared_ptr<IRadialServiceItem> RadialService::addItem(int type, const QString& label)
{
    const Item item = _itemFactory(type, label);
    _items.insert(std::ranges::upper_bound(_items, item->position(), {}, &RadialServiceItem::position), item);
    return item;
}

// If the removed item was selected, the first remaining one becomes `selectedItem`. But the dial does not control it
// until it is selected explicitly.
void RadialService::removeItem(const std::shared_ptr<IRadialServiceItem>& item)
{
    setHighlighted(-1);
    std::erase(_items, item);
    if (_selectedItem.value() == item)
        _selectedItem.set(_items.empty() ? nullptr : _items.front());
}

void RadialService::trySelectItem(const std::shared_ptr<IRadialServiceItem>& item)
{
    if (const auto known = std::ranges::find(_items, item); known != _items.end())
        ensureSelected(*known);
}

void RadialService::ensureSelected(const Item& item)
{
    for (const Item& other : std::vector(_items))
        if (other != item)
            other->notifySelectionChanged(false);
    item->notifySelectionChanged(true);
    _selectedItem.set(item);
}

void RadialService::unselectAll()
{
    for (const Item& item : std::vector(_items))
        item->notifySelectionChanged(false);
    _selectedItem.set(nullptr);
}

RadialService::Item RadialService::selected() const
{
    const auto found = std::ranges::find_if(_items, [](const Item& item) { return item->isSelected().value(); });
    return found == _items.end() ? nullptr : *found;
}

// Assigns the dial to the same item as before. If that item was removed, selects none, because the item that replaced
// it in `selectedItem` may have visible effects, such as showing the protractor.
void RadialService::onControlAcquired()
{
    if (const Item item = selected())
        ensureSelected(item);
    else
        unselectAll();
}

void RadialService::onTurned(int steps)
{
    if (!_isEnabled)
        return;
    if (_highlighted >= 0) {
        const int count = static_cast<int>(_items.size());
        return setHighlighted(((_highlighted + steps) % count + count) % count);
    }
    if (const Item item = selected())
        item->rotated(item->resolution() * -steps);
}

void RadialService::onPressed(bool isPressed)
{
    if (std::exchange(_isPressed, isPressed) == isPressed)
        return; // some keyboards report a held key repeatedly as a new press
    if (isPressed && _isEnabled)
        return _longPress.start();
    if (!_longPress.isActive())
        return; // the long press has opened the menu
    _longPress.stop();
    if (_highlighted >= 0)
        pick(_highlighted);
    else if (const Item item = selected())
        item->actioned(_position);
}

void RadialService::onLongPress()
{
    if (_items.empty())
        return;
    const auto current = std::ranges::find(_items, selected());
    setHighlighted(current == _items.end() ? 0 : static_cast<int>(current - _items.begin()));
}

std::vector<IRotaryDialMenu::Entry> RadialService::entries() const
{
    std::vector<Entry> entries;
    for (const Item& item : _items)
        entries.push_back({item->label(), item->icon()});
    return entries;
}

void RadialService::setHighlighted(int index)
{
    if (index < 0)
        _idle.stop();
    else
        _idle.start();
    if (std::exchange(_highlighted, index) != index)
        changed();
}

void RadialService::setEnabled(bool isEnabled)
{
    _isEnabled = isEnabled;
    if (isEnabled)
        return;
    _longPress.stop();
    setHighlighted(-1);
}

// Selects the item again even if it is already selected, because the user may have closed the tool that it shows, such
// as the protractor.
void RadialService::pick(int index)
{
    setHighlighted(-1);
    if (index < 0 || index >= static_cast<int>(_items.size()))
        return;
    const Item item = _items[index];
    item->notifySelectionChanged(false);
    ensureSelected(item);
}
