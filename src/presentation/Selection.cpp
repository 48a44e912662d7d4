#include <presentation/Selection.h>

void SelectionBase::choose(int index)
{
    if (index >= 0 && index < _names.size())
        setProperty(_index, index, {"index", "name"});
}

void SelectionBase::offer(QStringList names, int index)
{
    _names = std::move(names);
    _index = index;
    notifyGuarded({"names", "index", "name"});
}
