#include "Program.h"

#include <pdf/PdfRuduRasterizer.h>
#include <platform/FileWrapper.h>
#include <QFileInfo>
#include <thread>

Program::Program(std::shared_ptr<AppContext> context) : _context(std::move(context)), _tools(*_context)
{
    _subscriptions.push_back(_context->documents().selectedContextDoc().changed.subscribe(
        [this](const auto&...) { showSelectedDocument(); }));
    _subscriptions.push_back(_context->documents().tabbedDocs().changed.subscribe(
        [this](const auto&...) { notify({"documentNames", "selectedIndex"}); }));
    _subscriptions.push_back(_context->tools().currentTool().changed.subscribe([this](const auto&...) { takeTool(); }));
}

void Program::show(DocumentViewer* viewer)
{
    const auto& settings = _context->settings();
    _viewer = viewer;
    viewer->setRasterizer(std::make_shared<PdfRuduRasterizer>(std::thread::hardware_concurrency()));
    viewer->setDocLayoutMode(settings.defaultDocLayoutMode.value());
    viewer->setUseTouchToAnnotate(settings.useTouchToAnnotate.value());
    viewer->setAnimatePageTransitions(settings.animatePageTransitions.value());
    viewer->setDoubleTapAction(settings.doubleTapAction.value());
    showSelectedDocument();
    takeTool();
}

void Program::showSelectedDocument()
{
    const auto shown = document();
    _documentSubscriptions.clear();
    if (shown) {
        const auto announceTitle = [this](const auto&...) { notify({"title", "documentNames", "selectedIndex"}); };
        _documentSubscriptions.push_back(shown->sourceName.changed.subscribe(announceTitle));
        _documentSubscriptions.push_back(shown->hasUnsavedChanges.changed.subscribe(announceTitle));
    }
    if (_viewer && _viewer->document() != shown) {
        if (const auto& left = _viewer->document())
            _places[left->docId] = {_viewer->displayScale(), _viewer->scrollOffset(), _viewer->currentPage()};
        const Place place = shown ? _places[shown->docId] : Place();
        _viewer->switchTo(shown);
        _viewer->setDisplayScale(place.scale);
        _viewer->setScrollOffset(place.offset);
        _viewer->setCurrentPage(place.page);
    }
    notify({"title", "selectedIndex"});
}

void Program::takeTool()
{
    if (_viewer)
        _viewer->setTool(_tools.convert(_context->tools().currentTool().value()));
    notify({"toolType"});
}

QString Program::title() const
{
    const auto shown = document();
    if (!shown)
        return QStringLiteral("Quillmark");
    return (shown->hasUnsavedChanges.value() ? QStringLiteral("• ") : QString()) + shown->sourceName.value();
}

int Program::toolType() const
{
    const auto tool = _context->tools().currentTool().value();
    return tool ? int(tool->type) : -1;
}

QStringList Program::documentNames() const
{
    QStringList names;
    for (const auto& tab : _context->documents().tabbedDocs())
        names << tab->sourceName.value();
    return names;
}

int Program::selectedIndex() const
{
    return _context->documents().tabbedDocs().indexOf(document());
}

Task<> Program::open(QStringList paths)
{
    const auto self = sharedFrom(this);
    for (const auto& path : paths) {
        const QFileInfo file(path);
        co_await tellFailure(openFile(file.absoluteFilePath()), u'“' + file.fileName() + u'”');
    }
}

Task<ContextResponse> Program::openFile(QString path)
{
    const auto self = sharedFrom(this);
    const auto& tabs = _context->documents().tabbedDocs();
    const auto isOpen = [&](const auto& tab) { return tab->sourcePath.value() == path; };
    if (const auto tab = std::ranges::find_if(tabs, isOpen); tab != tabs.end())
        co_return co_await _context->documents().selectDocument((*tab)->docId);
    const auto file = UserFile::create(makeShared<FileWrapper>(path, StorageType::External));
    co_return co_await _context->files().open(file);
}

// The program, and the other files, go on.
Task<> Program::tellFailure(Task<ContextResponse> opening, QString name)
{
    const auto self = sharedFrom(this);
    try {
        co_await opening;
        co_return;
    } catch (const CanceledError&) {
        co_return;
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
    co_await tellUnopened(name);
}

Task<> Program::tellUnopened(QString name)
{
    co_await _context->notifications().alert(QStringLiteral("Quillmark cannot open your file"),
        QStringLiteral("%1 is missing, damaged, or no PDF file.").arg(name), SeverityLevel::Error);
}

Task<> Program::openTile(QString token)
{
    const auto self = sharedFrom(this);
    const auto file = co_await _context->files().get(token);
    if (file.isSuccessful())
        co_await tellFailure(_context->files().open(file.result), u'“' + file.result->name + u'”');
    else
        co_await tellUnopened(QStringLiteral("The document of this launcher"));
}

Task<> Program::openFromDialog()
{
    const auto self = sharedFrom(this);
    co_await tellFailure(_context->files().openViaFileBrowser(false, AcceptedFiles::DocumentAndImageFileTypes),
        QStringLiteral("The file"));
}

Task<> Program::save()
{
    const auto self = sharedFrom(this);
    if (const auto shown = document())
        co_await _context->documents().saveDocument(shown);
}

Task<> Program::undo()
{
    if (const auto shown = document())
        co_await shown->undo();
}

Task<> Program::redo()
{
    if (const auto shown = document())
        co_await shown->redo();
}

Task<> Program::selectDocument(int index)
{
    const auto self = sharedFrom(this);
    co_await _context->documents().selectDocument(_context->documents().tabbedDocs().at(index)->docId);
}

Task<> Program::closeDocument(int index)
{
    const auto self = sharedFrom(this);
    co_await _context->documents().removeContextDoc(_context->documents().tabbedDocs().at(index));
}
