#pragma once

#include <presentation/Presentation.h>

#include <array>

// Adds the protractor to the menu of the rotary dial (see `IRadialService`) while there is a document. Selecting the
// entry shows the protractor, turning the dial rotates it, and pressing the dial switches between coarse and fine
// steps. If the dial is placed on the screen, the protractor moves with it.
class ProtractorViewModel : public IProtractor {
    Q_OBJECT

    Observable<IProtractor, bool> _isShown{this};
    const ObservableReadOnly<IProtractor, bool> _readOnlyIsShown{_isShown};

public:
    // `dial` is null if there is no such device. The user can then show the protractor only with a button.
    explicit ProtractorViewModel(std::shared_ptr<IRadialService> dial) : _dial(std::move(dial)) { }

    const ObservableReadOnly<IProtractor, bool>& isProtactorActive() const override { return _readOnlyIsShown; }
    bool activateProtractor() override;
    void deactivateProtractor() override { _isShown.set(false); }

    void setDocAvailability(bool isAvailable);

private:
    Task<> onDispose() override;
    void addEntry();
    void removeEntry();

    const std::shared_ptr<IRadialService> _dial;
    bool _isDocAvailable = false;
    std::shared_ptr<IRadialServiceItem> _entry; // null while no document is open
    std::array<Subscription, 5> _subscriptions;
};
