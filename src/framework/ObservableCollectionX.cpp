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

template <class F> void ObservableCollectionBase::changeFromMarkup(F change) noexcept
{
    runGuarded([&] {
        Guard::isValid(!_isClosedToMarkup, QStringLiteral("Only its owner changes this list."));
        change();
    });
}

void ObservableCollectionBase::insert(int index, const QVariant& item) noexcept
{
    changeFromMarkup([&] { insertFromMarkup(index, item); });
}

void ObservableCollectionBase::remove(const QVariant& item) noexcept
{
    if (const int index = indexOf(item); index >= 0)
        removeRange(index, 1);
}

void ObservableCollectionBase::removeRange(int index, int count) noexcept
{
    changeFromMarkup([&] { removeFromMarkup(index, count); });
}

void ObservableCollectionBase::move(int oldIndex, int newIndex) noexcept
{
    changeFromMarkup([&] { moveFromMarkup(oldIndex, newIndex); });
}

void ObservableCollectionBase::select(ObservableCollectionBase* source, int first, int last) noexcept
{
    changeFromMarkup([&] {
        Guard::isNotNull(source, "source");
        selectFromMarkup(*source, first, last, true);
    });
}

void ObservableCollectionBase::deselect(ObservableCollectionBase* source, int first, int last) noexcept
{
    changeFromMarkup([&] {
        Guard::isNotNull(source, "source");
        selectFromMarkup(*source, first, last, false);
    });
}
