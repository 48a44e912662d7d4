#include <presentation/dialogs/DocBuilderProgressFormViewModel.h>

DocBuilderProgressFormViewModel::DocBuilderProgressFormViewModel(
    IAppContext& context, QString documentTitle, std::shared_ptr<IFile> target, BuildDocumentsData buildData)
    : _context(context), _documentTitle(std::move(documentTitle)), _target(std::move(target)),
      _buildData(std::move(buildData))
{
}

Task<> DocBuilderProgressFormViewModel::build()
{
    const auto self = sharedFrom(this);
    commandBuild.setIsEnabled(false);
    const auto report = [weak = std::weak_ptr(self)](double percent) {
        if (const auto form = weak.lock())
            form->setPercentComplete(percent);
    };
    try {
        co_await _context.files().buildDocument(_documentTitle, _target, _buildData, _stopping.get_token(), report);
        co_await toUi();
        submit();
    } catch (const CanceledError&) {
        DialogViewModelBase::cancel();
    } catch (...) {
        Logger::write(std::current_exception(), false, QStringLiteral("DocBuilder: Failed to build document."));
        fail(std::current_exception());
    }
}

void DocBuilderProgressFormViewModel::cancel()
{
    commandCancel.setIsEnabled(false);
    _stopping.request_stop();
}
