#include <framework/ObservableCollectionX.h>

#include <QQmlEngine>

ObservableCollectionBase::ObservableCollectionBase()
{
    QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
}

int ObservableCollectionBase::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : count();
}

QVariant ObservableCollectionBase::data(const QModelIndex& index, int role) const
{
    return role == ItemRole && checkIndex(index, CheckIndexOption::IndexIsValid) ? itemToVariant(index.row())
                                                                                 : QVariant();
}

QHash<int, QByteArray> ObservableCollectionBase::roleNames() const
{
    return {{ItemRole, "item"}};
}
