#include <toolkit/PointerHub.h>
#include <views/workspace/FavouriteToolsCode.h>

bool FavouriteToolsCode::isPenNear(const QQuickItem* item)
{
    return PointerHub::of(*item->window()).isPenNear();
}

void FavouriteToolsCode::drop(int index, int place, double distance, bool isOverBin) noexcept
{
    runGuarded([&] {
        auto& tools = viewModel->tools;
        if (isOverBin)
            viewModel->commandRemove.execute(tools.at(index));
        else if (place >= 0)
            tools.move(index, place);
        else
            tools.move(index, distance > 0 ? tools.count() - 1 : 0);
    });
}
