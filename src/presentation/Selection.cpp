#include <presentation/Selection.h>

void SelectionBase::setIndex(int index)
{
    if (index >= 0 && index < _names.size())
        setProperty(_index, index, {"index", "name"});
}

void SelectionBase::setChoices(QStringList names, QStringList icons, int index)
{
    _names = std::move(names);
    _icons = std::move(icons);
    _index = index;
    notifyGuarded({"names", "index", "name"});
}
