#include <presentation/files/NewDocumentViewModel.h>

#include <context/documents/IDocuments.h>
#include <presentation/IMain.h>
#include <presentation/pages/PaperNames.h>
#include <presentation/RunCommand.h>
#include <QLocale>

namespace {

// Until the user has chosen another one, the paper that their printer is likely to hold.
PageType pageType(ISettings& settings)
{
    if (settings.hasValue("DefaultBlankPageType", false))
        return settings.defaultBlankPageType.value();
    const bool isAmerican = QLocale().measurementSystem() == QLocale::ImperialUSSystem;
    return isAmerican ? PageType::USLetter : PageType::A4;
}

} // namespace

NewDocumentViewModel::NewDocumentViewModel(Presentation& presentation)
    : PaperForm(presentation.context, IMain::colorOptions()),
      selectedPageSize(IMain::pageSizes(),
          [&context = _context](const auto& size) { return nameOf(size, context.settings().isMetric.value()); }),
      _lastPaper(presentation.lastPaper)
{
}

// A value that is not offered any more, such as an unknown size, gives way to the first one.
Task<> NewDocumentViewModel::onActivate()
{
    ISettings& settings = _context.settings();
    setTitle(settings.defaultBlankTitle.value());
    setPageCount(static_cast<int>(std::clamp(settings.defaultBlankPageCount.value(), 1U, quint32(maxPageCount()))));
    setIsLandscape(settings.defaultBlankIsLandscape.value());
    selectedPageSize.setOptions(IMain::pageSizes()); // their names follow the unit that the user prefers
    selectedPageSize.set(PaperSize(pageType(settings)));
    setLook(PaperLook::ofNewDocuments(settings));
    return completedTask();
}

void NewDocumentViewModel::saveDefaults()
{
    ISettings& settings = _context.settings();
    settings.defaultBlankTitle.set(title());
    settings.defaultBlankPageType.set(selectedPageSize.value().type());
    settings.defaultBlankPageCount.set(static_cast<quint32>(pageCount()));
    settings.defaultBlankIsLandscape.set(isLandscape());
    settings.defaultBlankIsPattern.set(isPattern());
    settings.defaultBlankPattern.set(selectedBackgroundPattern.value());
    settings.defaultBlankColor.set(selectedColor.value().value);
}

void NewDocumentViewModel::create()
{
    const auto work = [this] { return createDocument(); };
    runCommand(_context, *this, commandCreate, QStringLiteral("Unable to create the document"), work).forget();
}

Task<> NewDocumentViewModel::createDocument()
{
    const PaperSize& upright = selectedPageSize.value();
    const PaperSize size = isLandscape() ? upright.rotated() : upright;
    const auto count = static_cast<quint32>(std::clamp(pageCount(), 1, maxPageCount()));
    auto& documents = _context.documents();
    _lastPaper = look(); // of its next pages, too
    if (isPattern())
        co_await documents.createAndSelectContextDoc(title(), count, size, selectedBackgroundPattern.value());
    else
        co_await documents.createAndSelectContextDoc(title(), count, size, selectedColor.value());
    setPageCount(1);
    setTitle(defaultTitle());
}
