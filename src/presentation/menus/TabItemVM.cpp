#include <presentation/menus/TabItemVM.h>

#include <framework/ScopedRelease.h>

CreateImageHandler TabItemVM::createThumbnailHandler() const
{
    return [docId = docId, &delegate = _delegate](Dimensions size, std::stop_token token) {
        const auto width = static_cast<quint32>(size.width());
        const auto height = static_cast<quint32>(size.height());
        return delegate.getDocThumb(docId, width, height, std::move(token));
    };
}

Task<> TabItemVM::close()
{
    const auto self = sharedFrom(this);
    commandClose.setIsEnabled(false);
    const ScopedRelease enabling([this] { commandClose.setIsEnabled(true); });
    co_await _delegate.closeDoc(docId);
}
