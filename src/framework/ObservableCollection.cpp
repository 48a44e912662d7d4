#include <framework/ObservableCollection.h>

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

QVariant ObservableCollectionBase::at(int index) const
{
    return index >= 0 && index < count() ? itemToVariant(index) : QVariant();
}

int ObservableCollectionBase::indexOf(const QVariant& item) const noexcept
{
    int index = -1;
    runGuarded([&] { index = indexOfVariant(item); });
    return index;
}

template <class F> void ObservableCollectionBase::changeFromQml(F change) noexcept
{
    runGuarded([&] {
        Guard::isValid(!_isReadOnlyInQml, QStringLiteral("QML cannot change this list."));
        change();
    });
}

void ObservableCollectionBase::insert(int index, const QVariant& item) noexcept
{
    changeFromQml([&] { insertFromQml(index, item); });
}

void ObservableCollectionBase::remove(const QVariant& item) noexcept
{
    if (const int index = indexOf(item); index >= 0)
        removeRange(index, 1);
}

void ObservableCollectionBase::removeRange(int index, int count) noexcept
{
    changeFromQml([&] { removeFromQml(index, count); });
}

void ObservableCollectionBase::move(int oldIndex, int newIndex) noexcept
{
    changeFromQml([&] { moveFromQml(oldIndex, newIndex); });
}

void ObservableCollectionBase::select(ObservableCollectionBase* source, int first, int last) noexcept
{
    changeFromQml([&] {
        Guard::isNotNull(source, "source");
        selectFromQml(*source, first, last, true);
    });
}

void ObservableCollectionBase::deselect(ObservableCollectionBase* source, int first, int last) noexcept
{
    changeFromQml([&] {
        Guard::isNotNull(source, "source");
        selectFromQml(*source, first, last, false);
    });
}
