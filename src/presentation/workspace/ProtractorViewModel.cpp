#include <presentation/workspace/ProtractorViewModel.h>

bool ProtractorViewModel::activateProtractor()
{
    if (_isDocAvailable)
        _isShown.set(true);
    return _isDocAvailable;
}

void ProtractorViewModel::setDocAvailability(bool isAvailable)
{
    _isDocAvailable = isAvailable;
    if (!isAvailable) {
        removeEntry();
        deactivateProtractor();
    } else if (_dial && !_entry) {
        addEntry();
    }
}

void ProtractorViewModel::addEntry()
{
    const auto moveTo = [this](const Rectangle2D& area) { protractorBounds.set(area); };
    _entry = _dial->addItem(IRadialService::Protractor, QStringLiteral("Protractor"));
    _subscriptions = {
        _entry->isSelected().changed.subscribe([this](auto*, bool, bool isSelected) {
            if (isSelected)
                activateProtractor();
        }),
        _entry->rotated.subscribe([this](Angle rotation) { rotateBy(rotation); }),
        _entry->actioned.subscribe([this](const Point2D&) { isProtractorPrecise.set(!isProtractorPrecise.value()); }),
        _dial->contactStarted.subscribe([this, moveTo](const Rectangle2D& area) {
            _dial->trySelectItem(_entry);
            moveTo(area);
        }),
        _dial->contactChanged.subscribe(moveTo),
    };
}

void ProtractorViewModel::removeEntry()
{
    _subscriptions = {};
    if (const auto entry = std::exchange(_entry, nullptr))
        _dial->removeItem(entry);
}

Task<> ProtractorViewModel::onDispose()
{
    removeEntry();
    return completedTask();
}
