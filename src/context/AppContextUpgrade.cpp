#include <context/AppContextUpgrade.h>
#include <context/files/IFiles.h>
#include <context/RecordsFile.h>
#include <context/settings/ISettings.h>
#include <context/tools/ITools.h>
#include <framework/ReplaceFile.h>
#include <framework/Steps.h>

#include <QJsonArray>
#include <QJsonDocument>

namespace {

struct OldToolType {
    int number;
    ToolType type;
};
// Tool types in the files of earlier versions. Types that are not in this list become a pen.
constexpr OldToolType oldToolTypes[] = {
    {2, ToolType::Eraser},
    {3, ToolType::Undo},
    {4, ToolType::Redo},
    {5, ToolType::TextHighlight},
    {6, ToolType::TextSquiggly},
    {7, ToolType::TextUnderline},
    {8, ToolType::TextStrikeout},
    {9, ToolType::TextReviewEraser},
    {10, ToolType::TextReviewEraser},
    {11, ToolType::ImageInsertFromCamera},
    {12, ToolType::ImageInsertFromFile},
    {13, ToolType::NoteInsert},
    {14, ToolType::Bookmark},
    {15, ToolType::TextInsert},
    {16, ToolType::ShapeArrow},
    {17, ToolType::ShapeLine},
    {18, ToolType::ShapeEllipse},
    {19, ToolType::ShapeRectangle},
    {20, ToolType::Pan},
    {21, ToolType::TextSelect},
    {22, ToolType::ShapeRectangleCloud},
    {24, ToolType::Signature},
    {26, ToolType::GroupSelect},
    {27, ToolType::SoundInsert},
    {29, ToolType::Eraser},
    {49, ToolType::LaserPen},
    {50, ToolType::LineSelect},
    {51, ToolType::ShapePolygon},
};

constexpr const char* unusedSettings[] = {"CurrentDocumentName", "UseLargeThumbnailPreview",
    "EnableThumbnailPreviewOnSelect", "UseMiniTabMode", "AlwaysShowViewTabs", "CurrentDocumentFAT",
    "CurrentDocumentPath", "CurrentDocumentPage", "SaveFileWithFDF", "AutoSaveFlyoutOnOff", "LastAutoSaveKey",
    "AutoSaveFileNumber", "AutoSaveToastOnOff", "AutoSaveOnOff", "AutoSaveToSource", "AutoSaveInterval",
    "LastApplicationPage", "IncrementalSave", "DefaultView", "CurrentView", "CurrentLayout", "DefaultLayout", "MaxZoom",
    "DisplayPageZoom", "ShowHelpOnHome", "SearchMatchCase", "SearchMatchWord", "CompletedWelcomeDialog",
    "PromptToVerifyEmail", "SerializedUserDetails", "LaserInk"};

ToolType convertType(int oldType)
{
    const auto found = std::ranges::find(oldToolTypes, oldType, &OldToolType::number);
    return found == std::end(oldToolTypes) ? ToolType::Pen1 : found->type;
}

// Passes each record of an old file to `addRecord`, and then deletes the file. If a record fails, renames the file
// instead, because the next start would otherwise add the other records again.
Task<> convert(std::shared_ptr<IDirectory> directory, QString name, std::function<Task<>(QJsonObject)> addRecord)
{
    RecordsFile file(directory, name);
    const auto records = co_await file.read();
    bool isComplete = true;
    for (const QJsonObject& record : records.value_or(std::vector<QJsonObject>())) {
        try {
            co_await addRecord(record);
        } catch (...) {
            Logger::write(std::current_exception(), true, name);
            isComplete = false;
        }
    }
    if (isComplete)
        co_await directory->remove(name);
    else
        renameMalformedFile(directory->path() + u'/' + name);
}

} // namespace

Task<> AppContextUpgrade::runPost()
{
    upgradeDoubleTapSetting();
    removeUnusedSettings();
    std::vector<Task<>> steps;
    steps.push_back(
        convert(_localStorage, "QuillmarkRecentFiles.json", [this](auto file) { return addRecentFile(file); }));
    steps.push_back(upgradeFavouriteTools());
    steps.push_back(
        convert(_localStorage, "SignatureData.json", [this](auto signature) { return addSignature(signature); }));
    steps.push_back(removeUnusedFiles());
    for (const auto& step : steps)
        co_await withLoggedFailure(step); // if this fails, the next start tries again
}

Task<> AppContextUpgrade::upgradeFavouriteTools()
{
    const auto addRecord = [this](auto tool) { return addFavourite(tool); };
    co_await convert(_roamingStorage, "FavoriteTools.json", addRecord);
    co_await _roamingStorage->remove("FavoriteTools_tmp.json");
}

Task<> AppContextUpgrade::addRecentFile(QJsonObject file)
{
    co_await _context.files().addRecent(file["AccessToken"].toString());
}

Task<> AppContextUpgrade::addFavourite(QJsonObject tool)
{
    const auto opacity = ProportionF::fromUnreliableValue(float(tool["_Opacity"].toDouble()));
    const auto thickness = UFloat::clamp(float(tool["_Thickness"].toDouble()));
    co_await _context.tools().addFavourite(
        convertType(tool["_ToolType"].toInt()), opacity, thickness, ColorComponents::fromJson(tool["_Color"]));
}

Task<> AppContextUpgrade::addSignature(QJsonObject old)
{
    const auto signature = std::make_shared<Signature>();
    signature->readJson({{"Id", old["Id"]}, {"Name", old["SigName"]}, {"Company", old["Location"]},
        {"StrokeColor", old["StrokeColor"]}, {"StrokeThickness", old["Thickness"]},
        {"Width", old["SignatureCanvasWidth"]}, {"Height", old["SignatureCanvasHeight"]},
        {"Data", QJsonDocument::fromJson(old["PathData"].toString().toUtf8()).array()}});
    co_await _context.tools().addSignature(signature);
}

// Converts the old settings `SmartZoom` and `AutoBookmark` to `DoubleTapAction`.
void AppContextUpgrade::upgradeDoubleTapSetting()
{
    ISettings& settings = _context.settings();
    if (settings.hasValue("DoubleTapAction", false))
        return;
    const bool isBookmarking = settings.getValue("AutoBookmark", false, false);
    const bool isZooming = settings.getValue("SmartZoom", false, false);
    settings.doubleTapAction.set(isBookmarking ? DoubleTapAction::Bookmark
            : isZooming                        ? DoubleTapAction::Zoom
                                               : DoubleTapAction::None);
    settings.clearValue("SmartZoom", false);
    settings.clearValue("AutoBookmark", false);
}

void AppContextUpgrade::removeUnusedSettings()
{
    for (const char* key : unusedSettings) {
        _context.settings().clearValue(key, false);
        _context.settings().clearValue(key, true);
    }
}

Task<> AppContextUpgrade::removeUnusedFiles()
{
    for (const char* name : {"WorkingFiles", "QuillmarkViews.json", "thumbnailConfig.json", "RecentFilesImages"})
        co_await _localStorage->remove(name);
}
