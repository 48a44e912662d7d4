#pragma once

#include <platform/RotaryDial.h>
#include <services/IRadialService.h>
#include <services/IRotaryDialMenu.h>

#include <QTimer>

// Item in the menu of the rotary dial.
class RadialServiceItem : public IRadialServiceItem {
    Observable<IRadialServiceItem, bool> _isSelected{this};
    ObservableReadOnly<IRadialServiceItem, bool> _readOnlyIsSelected{_isSelected};

public:
    // `icon` is a name in `IconMap`. The menu is sorted by `position`.
    RadialServiceItem(QString label, QString icon, Angle resolution, int position = 0);

    // Throws if there is no such type.
    static std::shared_ptr<RadialServiceItem> create(int type, const QString& label);

    QString label() const override { return _label; }
    const QString& icon() const { return _icon; }
    int position() const { return _position; }
    Angle resolution() const override { return _resolution; }
    ObservableReadOnly<IRadialServiceItem, bool>& isSelected() override { return _readOnlyIsSelected; }

    void notifySelectionChanged(bool isSelected) { _isSelected.set(isSelected); }

private:
    const QString _label;
    const QString _icon;
    const Angle _resolution;
    const int _position;
};

// Assigns the dial to one menu item at a time. A long press on the dial opens the menu, turning it highlights an item,
// and a press selects that item. Use it on the UI thread.
class RadialService : public IRadialService, public IRotaryDialMenu {
    Observable<IRadialService, std::shared_ptr<IRadialServiceItem>> _selectedItem{this};
    ObservableReadOnly<IRadialService, std::shared_ptr<IRadialServiceItem>> _readOnlySelectedItem{_selectedItem};

public:
    using ItemFactory = std::function<std::shared_ptr<RadialServiceItem>(int type, const QString& label)>;

    RadialService(std::vector<std::shared_ptr<IRotaryDial>> devices, ItemFactory itemFactory);

    ObservableReadOnly<IRadialService, std::shared_ptr<IRadialServiceItem>>& selectedItem() override
    {
        return _readOnlySelectedItem;
    }
    std::shared_ptr<IRadialServiceItem> addItem(int type, const QString& label) override;
    void removeItem(const std::shared_ptr<IRadialServiceItem>& item) override;
    void trySelectItem(const std::shared_ptr<IRadialServiceItem>& item) override;

    std::vector<Entry> entries() const override;
    int highlighted() const override { return _highlighted; }
    void pick(int index) override;
    void setEnabled(bool isEnabled) override;

private:
    using Item = std::shared_ptr<RadialServiceItem>;

    void subscribeTo(IRotaryDial& device);
    void onTurned(int steps);
    void onPressed(bool isPressed);
    void onLongPress();
    void setHighlighted(int index);
    void onControlAcquired();
    void ensureSelected(const Item& item);
    void unselectAll();
    Item selected() const; // null if the dial controls no item

    const ItemFactory _itemFactory;
    const std::vector<std::shared_ptr<IRotaryDial>> _devices;
    std::vector<Subscription> _subscriptions;
    std::vector<Item> _items;
    Point2D _position; // position of the dial while it is on the screen
    bool _isEnabled = true;
    bool _isPressed = false;
    int _highlighted = -1; // index in the menu; −1 while the menu is closed
    QTimer _longPress;
    QTimer _idle; // closes the menu if it is not used for a while
};
