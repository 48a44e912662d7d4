#include <presentation/files/NewDocumentViewModel.h>

#include <context/documents/IDocuments.h>
#include <presentation/IMain.h>
#include <presentation/pages/PaperNames.h>
#include <presentation/RunCommand.h>
#include <QLocale>

namespace {

// Returns the user's default paper size, or else the one that is common in the user's country.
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
      _lastBackground(presentation.lastBackground)
{
}

// Loads the saved defaults. A value that is not available any more is replaced by the first option.
Task<> NewDocumentViewModel::onActivate()
{
    ISettings& settings = _context.settings();
    setTitle(settings.defaultBlankTitle.value());
    setPageCount(static_cast<int>(std::clamp(settings.defaultBlankPageCount.value(), 1U, quint32(maxPageCount()))));
    setIsLandscape(settings.defaultBlankIsLandscape.value());
    selectedPageSize.setOptions(IMain::pageSizes()); // updates their names, which contain the preferred unit
    selectedPageSize.set(PaperSize(pageType(settings)));
    setBackground(PageBackground::ofNewDocuments(settings));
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
    const PaperSize& portraitSize = selectedPageSize.value();
    const PaperSize size = isLandscape() ? portraitSize.rotated() : portraitSize;
    const auto count = static_cast<quint32>(std::clamp(pageCount(), 1, maxPageCount()));
    auto& documents = _context.documents();
    _lastBackground = background(); // default for the next pages
    if (isPattern())
        co_await documents.createAndSelectContextDoc(title(), count, size, selectedBackgroundPattern.value());
    else
        co_await documents.createAndSelectContextDoc(title(), count, size, selectedColor.value());
    setPageCount(1);
    setTitle(defaultTitle());
}
