#pragma once

#include <presentation/Presentation.h>

#include <array>

// Gives the protractor an entry in the menu of the wheel device, as long as there is a document. Picking it shows the
// protractor, turning the wheel turns it, and pressing the wheel changes between coarse and fine steps. A wheel that is
// put on the screen carries it along.
class ProtractorViewModel : public IProtractor {
    Q_OBJECT

    Observable<IProtractor, bool> _isShown{this};
    const ObservableReadOnly<IProtractor, bool> _isShownFace{_isShown};

public:
    // Without a wheel service there is still the button.
    explicit ProtractorViewModel(std::shared_ptr<IRadialService> wheel) : _wheel(std::move(wheel)) { }

    const ObservableReadOnly<IProtractor, bool>& isProtactorActive() const override { return _isShownFace; }
    bool activateProtractor() override;
    void deactivateProtractor() override { _isShown.set(false); }

    void setDocAvailability(bool isAvailable);

private:
    Task<> onDispose() override;
    void placeEntry();
    void removeEntry();

    const std::shared_ptr<IRadialService> _wheel;
    bool _isDocAvailable = false;
    std::shared_ptr<IRadialServiceItem> _entry; // while a document is open
    std::array<Subscription, 5> _subscriptions;
};
