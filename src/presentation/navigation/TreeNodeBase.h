#pragma once

#include <framework/ViewModelBase.h>

class TreeRoot;

// A node of a tree that is shown as a flat list. It owns its children. If it belongs to a TreeRoot, changes of its
// children update the flat list there.
class TreeNodeBase : public ViewModelPartBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(TreeNode)
    QML_UNCREATABLE("Belongs to a tree.")
    Q_PROPERTY(QString name READ name NOTIFY nameChanged)
    Q_PROPERTY(int level READ level NOTIFY levelChanged) // 1 for the children of the root
    Q_PROPERTY(bool isNotFirstLevel READ isNotFirstLevel NOTIFY levelChanged)
    Q_PROPERTY(bool hasChildren READ hasChildren NOTIFY hasChildrenChanged)
    Q_PROPERTY(bool isExpanded READ isExpanded WRITE setIsExpanded NOTIFY isExpandedChanged)

public:
    using Node = std::shared_ptr<TreeNodeBase>;
    using Nodes = std::vector<Node>;

    ~TreeNodeBase() override;

    const QString& name() const { return _name; }
    void setName(const QString& name);
    int level() const { return _level; }
    bool isNotFirstLevel() const { return _level != 1; }
    bool isExpanded() const { return _isExpanded; }
    void setIsExpanded(bool isExpanded);

    const Nodes& items() const { return _items; }
    int count() const { return static_cast<int>(_items.size()); }
    bool hasChildren() const { return !_items.empty(); }
    int indexOf(const Node& item) const; // -1 if it is not a child of this node
    TreeNodeBase* parentNode() const { return _parentNode; }
    TreeRoot* root(); // null if the node does not belong to a TreeRoot

    // Inserts adjacent nodes with a single change of the flat list. Does nothing if the index is after the end.
    void insert(int index, Nodes items);
    void insert(int index, const Node& item) { insert(index, Nodes{item}); }
    void insertStart(const Node& item) { insert(0, item); }
    void insertEnd(const Node& item) { insert(count(), item); }
    void remove(const Node& item); // also collapses the removed node
    void removeRange(int index, int count);
    void removeAll() { removeRange(0, count()); }

    Q_SIGNAL void nameChanged();
    Q_SIGNAL void levelChanged();
    Q_SIGNAL void hasChildrenChanged();
    Q_SIGNAL void isExpandedChanged();

protected:
    void notifyChanged(const char* property); // emits the change signal of the property, and `TreeRoot::nodeChanged`

private:
    friend class TreeRoot;

    void onIsSelectedChanged(bool isSelected) override;
    void setLevel(int level);

    QString _name;
    Nodes _items;
    TreeNodeBase* _parentNode = nullptr;
    int _level = 0;
    bool _isExpanded = false;
};

// The root of a tree. Its flat list contains the visible nodes in pre-order. A node is visible if all of its ancestors
// are expanded.
class TreeRoot : public TreeNodeBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to a view model.")
    Q_PROPERTY(ObservableCollectionBase* flattenedCollection READ flattenedForQml CONSTANT)

public:
    TreeRoot();

    const ReadOnlyObservableCollection<Node>& flattenedCollection() const { return _flattened; }
    Nodes getExpandedFlattenedCollection() const; // all nodes, including hidden ones
    int findFlattenedIndex(const Node& item) const; // index among visible nodes, or their count if `item` is hidden

    void insertBefore(const Node& existing, const Node& item) { insertSibling(existing, 0, item); }
    void insertAfter(const Node& existing, const Node& item) { insertSibling(existing, 1, item); }
    void removeAny(const Node& item); // removes a node at any level of the tree

    void expandAll(bool isExpanded); // updates the flat list only once

    Event<TreeNodeBase&, const QString&> nodeChanged; // a property of any node in the tree has changed

private:
    friend class TreeNodeBase;

    ObservableCollectionBase* flattenedForQml() { return &_flattened; }
    static void insertSibling(const Node& existing, int distance, const Node& item);
    bool areChildrenVisible(const TreeNodeBase& parent) const;
    void show(const Nodes& items);
    void hide(const Nodes& items);

    ObservableCollection<Node> _flattened;
};
