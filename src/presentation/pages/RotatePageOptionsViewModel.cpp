#include <presentation/pages/RotatePageOptionsViewModel.h>

#include <context/ITranslation.h>
#include <presentation/pages/PageNumbers.h>
#include <presentation/RunCommand.h>

RotatePageOptionsViewModel::RotatePageOptionsViewModel(
    IAppContext& context, const IRotatePageOptionsVMDelegate& delegate)
    : selectedRotation({RotationDirection::Clockwise, RotationDirection::CounterClockwise},
          [&context](auto direction) { return context.translation().get(direction); }),
      _context(context), _delegate(delegate)
{
}

void RotatePageOptionsViewModel::onCurrentPageChanged(int before, int now)
{
    if (rotateFromPage() != before || rotateToPage() != before)
        return;
    setRotateFromPage(now);
    setRotateToPage(now);
}

void RotatePageOptionsViewModel::reset()
{
    setPageCount(std::max(_delegate.getPageCount(), 1));
    setRotateFromPage(_delegate.getCurrentPage());
    setRotateToPage(_delegate.getCurrentPage());
}

void RotatePageOptionsViewModel::rotate()
{
    const auto work = [this]() -> Task<> {
        auto pages = pageNumbersBetween(rotateFromPage(), rotateToPage(), _delegate.getPageCount());
        if (pages.empty())
            co_return;
        const PagesRotateArgs args(std::move(pages), PageRotation::Clockwise90, selectedRotation.value());
        co_await _delegate.getDataEditor()->rotatePages(args);
    };
    runCommand(_context, *this, commandRotate, QStringLiteral("Unable to rotate pages"), work).forget();
}
