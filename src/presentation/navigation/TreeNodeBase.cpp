#include <presentation/navigation/TreeNodeBase.h>

namespace {

using Node = TreeNodeBase::Node;
using Nodes = TreeNodeBase::Nodes;

// Appends the nodes and their descendants in pre-order. Skips the children of collapsed nodes, unless `withHidden` is
// set.
void addTo(Nodes& flat, const Nodes& items, bool withHidden)
{
    for (const Node& item : items) {
        flat.push_back(item);
        if (withHidden || item->isExpanded())
            addTo(flat, item->items(), withHidden);
    }
}

Nodes flatten(const Nodes& items, bool withHidden)
{
    Nodes flat;
    addTo(flat, items, withHidden);
    return flat;
}

} // namespace

TreeNodeBase::~TreeNodeBase()
{
    for (const Node& item : _items)
        item->_parentNode = nullptr;
}

void TreeNodeBase::notifyChanged(const char* property)
{
    notify({property});
    if (auto* const treeRoot = root())
        treeRoot->nodeChanged(*this, QString::fromLatin1(property));
}

void TreeNodeBase::setName(const QString& name)
{
    if (std::exchange(_name, name) != name)
        notifyChanged("name");
}

void TreeNodeBase::setLevel(int level)
{
    _level = level;
    for (const Node& item : _items)
        item->setLevel(level + 1);
    notifyChanged("level");
}

void TreeNodeBase::onIsSelectedChanged(bool /*isSelected*/)
{
    if (auto* const treeRoot = root())
        treeRoot->nodeChanged(*this, QStringLiteral("isSelected"));
}

void TreeNodeBase::setIsExpanded(bool isExpanded)
{
    if (_isExpanded == isExpanded)
        return;
    auto* const treeRoot = root();
    if (!isExpanded && treeRoot && treeRoot->areChildrenVisible(*this))
        treeRoot->hide(_items);
    _isExpanded = isExpanded;
    if (isExpanded && treeRoot && treeRoot->areChildrenVisible(*this))
        treeRoot->show(_items);
    notifyChanged("isExpanded");
}

int TreeNodeBase::indexOf(const Node& item) const
{
    const auto found = std::ranges::find(_items, item);
    return found == _items.end() ? -1 : static_cast<int>(found - _items.begin());
}

TreeRoot* TreeNodeBase::root()
{
    auto* highest = this;
    while (highest->_parentNode)
        highest = highest->_parentNode;
    return dynamic_cast<TreeRoot*>(highest);
}

void TreeNodeBase::insert(int index, Nodes items)
{
    Guard::isNotNegative(index, "index");
    if (index > count() || items.empty())
        return;
    const bool isFirst = !hasChildren();
    _items.insert(_items.begin() + index, items.begin(), items.end());
    for (const Node& item : items) {
        item->_parentNode = this;
        item->setLevel(_level + 1);
    }
    if (isFirst)
        notifyChanged("hasChildren");
    if (auto* const treeRoot = root(); treeRoot && treeRoot->areChildrenVisible(*this))
        treeRoot->show(items);
}

void TreeNodeBase::remove(const Node& item)
{
    if (const int index = indexOf(item); index >= 0)
        removeRange(index, 1);
}

void TreeNodeBase::removeRange(int index, int count)
{
    if (count == 0)
        return;
    const auto first = _items.begin() + index;
    const Nodes removed(first, first + count);
    if (auto* const treeRoot = root(); treeRoot && treeRoot->areChildrenVisible(*this))
        treeRoot->hide(removed);
    _items.erase(first, first + count);
    for (const Node& item : removed) {
        item->_parentNode = nullptr;
        item->setLevel(0);
        item->setIsExpanded(false);
    }
    if (!hasChildren())
        notifyChanged("hasChildren");
}

TreeRoot::TreeRoot()
{
    setIsExpanded(true);
    _flattened.makeReadOnlyInQml();
}

Nodes TreeRoot::getExpandedFlattenedCollection() const
{
    return flatten(items(), true);
}

int TreeRoot::findFlattenedIndex(const Node& item) const
{
    const Nodes visible = flatten(items(), false);
    return static_cast<int>(std::ranges::find(visible, item) - visible.begin());
}

void TreeRoot::insertSibling(const Node& existing, int distance, const Node& item)
{
    if (auto* const parent = existing->parentNode())
        parent->insert(parent->indexOf(existing) + distance, item);
}

void TreeRoot::removeAny(const Node& item)
{
    if (item && item->parentNode())
        item->parentNode()->remove(item);
}

void TreeRoot::expandAll(bool isExpanded)
{
    const Nodes all = getExpandedFlattenedCollection();
    for (const Node& node : all)
        node->_isExpanded = isExpanded;
    _flattened.clear();
    _flattened.addRange(flatten(items(), false));
    for (const Node& node : all)
        node->notifyChanged("isExpanded");
}

bool TreeRoot::areChildrenVisible(const TreeNodeBase& parent) const
{
    for (const auto* node = &parent; node; node = node->parentNode())
        if (!node->isExpanded())
            return false;
    return true;
}

// Inserts sibling nodes and their expanded descendants into the flat list.
void TreeRoot::show(const Nodes& items)
{
    if (items.empty())
        return;
    _flattened.insert(findFlattenedIndex(items.front()), flatten(items, false));
}

void TreeRoot::hide(const Nodes& items)
{
    if (items.empty())
        return;
    const Nodes hidden = flatten(items, false);
    _flattened.removeRange(findFlattenedIndex(items.front()), static_cast<int>(hidden.size()));
}
