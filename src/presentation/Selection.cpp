#include <presentation/Selection.h>

void SelectionBase::choose(int index)
{
    if (index >= 0 && index < _names.size())
        setProperty(_index, index, {"index", "name"});
}

void SelectionBase::offer(QStringList names, QStringList icons, int index)
{
    _names = std::move(names);
    _icons = std::move(icons);
    _index = index;
    notifyGuarded({"names", "index", "name"});
}
