#include <engine/Field.h>

#include <engine/inner/AppearanceSynthesis.h>
#include <engine/inner/Document.h>
#include <engine/inner/FieldText.h>
#include <engine/inner/ListBox.h>
#include <engine/inner/ScratchPage.h>

#include <algorithm>
#include <array>
#include <map>
#include <QScopeGuard>
#include <set>
#include <unordered_set>

namespace rudu {

using inner::inheritedValue;

namespace {

constexpr int isRadio = 1 << 15;
constexpr int isPushButton = 1 << 16;

int flagsOf(const Obj& widget)
{
    return inheritedValue(widget, "Ff").asInt().value_or(0);
}

// The name of a button's "on" state. It differs between the radio buttons of a group.
QByteArray onState(const Obj& widget)
{
    for (const QByteArray& name : widget.find("AP").find("N").keys())
        if (name != "Off")
            return name;
    const QByteArray currentState = widget.find("AS").asName().value_or("Off");
    return currentState == "Off" ? "Yes" : currentState;
}

// Returns the parent field, or null at the root. Some files contain fields that are their own parent.
Obj parentOf(const Obj& node)
{
    const Obj parent = node.find("Parent");
    return parent.isDict() && parent != node ? parent : Obj();
}

// Returns the nodes from a widget up to its field, which is the first node with a name. Both may be the same node, or
// there may be groups without a name between them.
std::vector<Obj> pathToField(const Obj& widget)
{
    std::vector<Obj> path = {widget};
    while (path.size() < 100 && !path.back().find("T") && parentOf(path.back()))
        path.push_back(parentOf(path.back()));
    return path;
}

Obj fieldOf(const Obj& widget)
{
    return pathToField(widget).back();
}

// Returns the field's value. Some programs store it in a group without a name, or in a parent field. A parent that is a
// widget itself is a different field, so its value is not used.
Obj valueOf(const Obj& widget)
{
    const std::vector<Obj> path = pathToField(widget);
    const auto holder = std::find_if(path.rbegin(), path.rend(), [](const Obj& node) { return bool(node.find("V")); });
    if (holder != path.rend())
        return holder->find("V");
    Obj group = parentOf(path.back());
    for (int level = 0; level < 100 && group && !group.find("Subtype"); ++level, group = parentOf(group))
        if (Obj value = group.find("V"))
            return value;
    return {};
}

// Calls `callback` for each widget at or below a node of the form's tree.
template <class F> void forEachWidget(const Obj& node, std::unordered_set<int>& seen, F callback, int depth = 0)
{
    if (!node.isDict() || depth > inner::maxObjectDepth || !seen.insert(node.number()).second)
        return;
    const Obj kids = node.find("Kids");
    for (int i = 0, count = kids.size(); i < count; ++i)
        forEachWidget(kids.at(i), seen, callback, depth + 1);
    if (!kids.isArray())
        callback(node);
}

std::vector<Obj> widgetsOf(const Obj& field)
{
    std::vector<Obj> widgets;
    std::unordered_set<int> seen;
    forEachWidget(field, seen, [&](const Obj& widget) { widgets.push_back(widget); });
    return widgets;
}

// Finds the pages of widgets. Searches each page only once, because a field may have thousands of widgets.
class WidgetPages {
public:
    Page pageOf(const Obj& widget)
    {
        const Page declaredPage(widget.find("P")); // on a copied page, /P may refer to the original page
        if (!widget || (declaredPage.number() > 0 && isOn(declaredPage, widget)))
            return declaredPage;
        const PDFDoc& document = *widget.document();
        while (!_pages.contains(inner::idOf(widget)) && _searchedPageCount < document.pageCount()) {
            ++_searchedPageCount;
            for (const Annot& annot : document.page(_searchedPageCount).annots())
                _pages.try_emplace(inner::idOf(annot.obj()), _searchedPageCount);
        }
        const auto found = _pages.find(inner::idOf(widget));
        return found == _pages.end() ? Page() : document.page(found->second);
    }

private:
    bool isOn(const Page& page, const Obj& widget)
    {
        const auto [found, isNew] = _annots.try_emplace(page.number());
        if (isNew)
            for (const Annot& annot : page.annots())
                found->second.insert(inner::idOf(annot.obj()));
        return found->second.contains(inner::idOf(widget));
    }

    std::map<int, std::set<inner::ObjectId>> _annots; // annotations by page number, for pages that widgets refer to
    std::map<inner::ObjectId, int> _pages; // page numbers by annotation, for the pages searched so far
    int _searchedPageCount = 0;
};

// Returns all fields of a radio button group. Some programs write each radio button as a separate field, and give all
// of them the same name.
std::vector<Obj> groupOf(const Field& button, WidgetPages& pages)
{
    std::vector<Obj> group = {fieldOf(button.widget().obj())};
    const QString name = button.name();
    if (button.type() == FieldType::RadioButton && !name.isEmpty())
        for (const Annot& annot : pages.pageOf(button.widget().obj()).annots())
            if (const Obj field = fieldOf(annot.obj()); annot.type() == AnnotType::Widget && field != group.front()
                && annot.field().type() == FieldType::RadioButton && annot.field().name() == name
                && !std::ranges::count(group, field))
                group.push_back(field);
    return group;
}

// Sets the value, and removes copies of it from widgets and unnamed groups, which would still show the old value.
Obj putValue(Obj field, const Value& value)
{
    for (const Obj& widget : widgetsOf(field))
        for (Obj& node : pathToField(widget))
            if (node != field && node.find("V") && (node == widget || !node.find("T")))
                node.erase("V");
    field.erase("RV"); // rich text, which some viewers would still show
    return field.put("V", value);
}

// Turns on the widgets of a field whose "on" state is named `state`, and turns off the others. If `onlyWidget` is not
// null, turns on only that widget.
void setState(Obj field, const QByteArray& state, const Obj& onlyWidget)
{
    putValue(field, Name{state});
    for (Obj widget : widgetsOf(field)) {
        const bool isSelected = onlyWidget ? widget == onlyWidget : onState(widget) == state;
        widget.put("AS", Name{isSelected ? state : "Off"});
    }
}

// Adds the font of the check mark to the appearance streams of a button's states, if it is missing.
void addCheckMarkFonts(const Obj& widget)
{
    const Obj states = widget.find("AP").find("N");
    for (const QByteArray& state : states.isStream() ? std::vector<QByteArray>() : states.keys())
        inner::addCheckMarkFont(states.find(state.constData()));
}

// Display text and stored value of an option, which are often the same.
struct Option {
    QString displayText;
    QString exportValue;
    QByteArray rawExportValue; // the value as stored, because some viewers compare the bytes
};

std::vector<Option> optionsOf(const Obj& widget)
{
    std::vector<Option> result;
    const Obj options = inheritedValue(widget, "Opt");
    for (int i = 0, count = options.size(); i < count; ++i) {
        const Obj option = options.at(i);
        const auto part = [&](int index) { return option.isArray() ? option.at(index) : option; };
        result.push_back({.displayText = part(1).asText().value_or(QString()),
            .exportValue = part(0).asText().value_or(QString()),
            .rawExportValue = part(0).asBytes().value_or(QByteArray())});
    }
    return result;
}

// Maps an option's stored value to its display text, or back. Returns the text unchanged if no option matches, because
// editable combo boxes accept free text.
QString convertOption(
    const std::vector<Option>& options, const QString& text, QString Option::* from, QString Option::* to)
{
    const auto found = std::ranges::find(options, text, from);
    return found == options.end() ? text : (*found).*to;
}

// Reads a text string or a text stream, which is used for long texts.
QString textIn(const Obj& value)
{
    if (!value.isStream() || inner::consumeReadingLimit(*value.document(), 1) == 0)
        return value.asText().value_or(QString());
    const PDFDoc& document = *value.document();
    try {
        const Obj text = inner::Access::adopt(document, inner::makeObject(document, value.streamData()).release());
        return text.asText().value_or(QString());
    } catch (const EngineError&) { // a damaged value must not prevent reading the other fields
        return {};
    }
}

// Returns the text that was typed into a password field, or null.
const QString* enteredPasswordOf(const Obj& widget)
{
    const auto& enteredPasswords = inner::Access::state(*widget.document()).enteredPasswords;
    const auto found = enteredPasswords.find(fieldOf(widget).number());
    return found == enteredPasswords.end() ? nullptr : &found->second;
}

// Generates the appearance of a text field or combo box with this text, for all its widgets.
void drawText(Obj field, const QString& text, WidgetPages& pages)
{
    // Temporarily replaces /V with `text`, because MuPDF draws the text that is stored there.
    const Obj value = field.find("V");
    const auto restore = qScopeGuard([&] {
        if (value)
            field.put("V", value);
        else
            field.erase("V");
    });
    const bool needsEmbeddedFonts = inner::needsEmbeddedFonts(*field.document(), text);
    for (Obj& widget : widgetsOf(field))
        if (const Page page = pages.pageOf(widget)) {
            field.put("V", needsEmbeddedFonts ? QString() : inner::wrapLongWords(Annot(widget), text));
            widget.erase("AP"); // MuPDF would modify the appearance, which other fields may share
            inner::synthesizeAppearance(page, Annot(widget));
            if (needsEmbeddedFonts)
                inner::drawEmbeddedText(Annot(widget), text);
        }
}

void regenerateAppearance(const Field& changedField, WidgetPages& pages)
{
    const FieldType kind = changedField.type();
    const Obj field = fieldOf(changedField.widget().obj());
    if (kind == FieldType::Choice && !changedField.has(FieldFlag::Combo)) {
        for (const Obj& widget : widgetsOf(field))
            inner::drawListBox(Field(widget));
    } else if (kind == FieldType::Text || kind == FieldType::Choice) {
        // A password that the user types is never written to the file, so /V and the appearance stay empty. Only a
        // value from the file is drawn as asterisks.
        const QString value = field.find("V").asText().value_or(QString());
        drawText(
            field, changedField.has(FieldFlag::Password) ? QString(value.size(), '*') : changedField.text(), pages);
    } else {
        for (Obj& widget : widgetsOf(field)) {
            if (const Page page = pages.pageOf(widget); page && inner::needsGeneratedAppearance(Annot(widget))) {
                const QByteArray state = onState(widget);
                widget.erase("AP");
                std::optional<inner::TemporaryEntry> isOn;
                if (isToggle(kind))
                    isOn.emplace(widget, "AS", inner::makeObject(*widget.document(), Name{state}).get());
                inner::synthesizeAppearance(page, Annot(widget));
            }
            if (isToggle(kind) && !widget.find("AS")) // otherwise, other programs show neither state
                widget.put("AS", Name{Field(widget).isOn() ? onState(widget) : "Off"});
            if (isToggle(kind))
                addCheckMarkFonts(widget);
        }
    }
}

bool isAscii(QChar character)
{
    return character.unicode() < 0x7F;
}

// If the form requests that viewers generate the appearances of its fields (/NeedAppearances), generates all of them,
// and removes the request. Most viewers would omit check marks, and characters that are not in the form's font.
void generateRequestedAppearances(PDFDoc& document, WidgetPages& pages)
{
    Obj form = document.catalog().find("AcroForm");
    if (!form.find("NeedAppearances").asBool().value_or(false))
        return;
    form.erase("NeedAppearances");
    std::unordered_set<int> drawn;
    for (int i = 1; i <= document.pageCount(); ++i) // not via /Fields, which may be incomplete
        for (const Annot& annot : document.page(i).annots())
            if (const Field field = annot.field(); annot.type() == AnnotType::Widget
                && field.type() != FieldType::Signature && drawn.insert(fieldOf(annot.obj()).number()).second)
                regenerateAppearance(field, pages);
}

} // namespace

void inner::dropXfaForm(const PDFDoc& document)
{
    const Obj catalog = document.catalog();
    Obj form = catalog.find("AcroForm");
    if (form.find("XFA") && !catalog.find("NeedsRendering").asBool().value_or(false))
        form.erase("XFA");
}

FieldType Field::type() const
{
    const QByteArray kind = inheritedValue(_widget, "FT").asName().value_or(QByteArray());
    if (kind == "Btn") {
        const int flags = flagsOf(_widget);
        return flags & isPushButton ? FieldType::PushButton
            : flags & isRadio       ? FieldType::RadioButton
                                    : FieldType::CheckBox;
    }
    return kind == "Tx" ? FieldType::Text
        : kind == "Ch"  ? FieldType::Choice
        : kind == "Sig" ? FieldType::Signature
                        : FieldType::None;
}

QString Field::name() const
{
    QString name;
    Obj node = _widget;
    for (int level = 0; level < 100 && node; ++level, node = parentOf(node))
        if (const auto part = node.find("T").asText())
            name = name.isEmpty() ? *part : *part + u'.' + name;
    return name;
}

QString Field::description() const
{
    return inheritedValue(_widget, "TU").asText().value_or(QString());
}

std::vector<std::pair<Field, Page>> Field::affectedWidgets() const
{
    WidgetPages pages;
    std::vector<std::pair<Field, Page>> result;
    for (const Obj& field : groupOf(*this, pages))
        for (const Obj& widget : widgetsOf(field))
            result.emplace_back(widget, pages.pageOf(widget));
    return result;
}

QString Field::text() const
{
    if (!_widget)
        return {};
    const inner::ReadLock lock(*_widget.document());
    if (isToggle(type()))
        return QString::fromUtf8(inheritedValue(_widget, "V").asName().value_or("Off"));
    if (const QString* const password = enteredPasswordOf(_widget))
        return *password;
    if (type() == FieldType::Choice) {
        const std::vector<QString> options = selected();
        return options.empty() ? QString() : options.front();
    }
    return textIn(valueOf(_widget));
}

void Field::setText(const QString& text)
{
    const inner::EditLock lock(*_widget.document());
    inner::dropXfaForm(*_widget.document());
    Obj field = fieldOf(_widget);
    if (isToggle(type())) {
        const QByteArray state = text.toUtf8();
        const std::vector<Obj> widgets = widgetsOf(field);
        const auto found = std::ranges::find(widgets, state, onState);
        const bool selectsOnlyOne = type() == FieldType::RadioButton && found != widgets.end();
        setState(field, state, selectsOnlyOne ? *found : Obj());
        return;
    }
    if (has(FieldFlag::Password)) {
        inner::Access::state(*_widget.document()).enteredPasswords[field.number()] = text;
        field.erase("V");
        return;
    }
    if (type() == FieldType::Choice)
        setSelected({text});
    else
        putValue(field, text);
}

std::vector<QString> Field::selected() const
{
    std::vector<QString> texts = values();
    const std::vector<Option> options = optionsOf(_widget);
    for (QString& text : texts)
        text = convertOption(options, text, &Option::exportValue, &Option::displayText);
    return texts;
}

void Field::setSelected(std::vector<QString> texts)
{
    const std::vector<Option> options = optionsOf(_widget);
    for (QString& text : texts)
        text = convertOption(options, text, &Option::displayText, &Option::exportValue);
    setValues(std::move(texts));
}

std::vector<QString> Field::values() const
{
    if (type() != FieldType::Choice)
        return {text()};
    const inner::ReadLock lock(*_widget.document());
    const Obj value = valueOf(_widget);
    std::vector<QString> values = {value.asText().value_or(QString())};
    constexpr int maxSelected = 1000; // limits the work, because each value is searched in all options
    for (int i = 0, count = std::min(value.size(), maxSelected); i < count; ++i)
        values.push_back(value.at(i).asText().value_or(QString()));
    std::erase(values, QString());
    return values;
}

void Field::setValues(std::vector<QString> values)
{
    const inner::EditLock lock(*_widget.document());
    inner::dropXfaForm(*_widget.document());
    if (type() != FieldType::Choice)
        return setText(values.empty() ? QString() : values.front());
    const std::vector<Option> options = optionsOf(_widget);
    for (QString& value : values)
        if (!std::ranges::count(options, value, &Option::exportValue))
            value = convertOption(options, value, &Option::displayText, &Option::exportValue);
    std::erase(values, QString());

    Obj field = fieldOf(_widget);
    field.erase("I"); // indices of the selected options, which would override the value
    const auto toExportValue = [&](const QString& value) {
        const auto option = std::ranges::find(options, value, &Option::exportValue);
        return option == options.end() ? Value(value) : Value(option->rawExportValue);
    };
    if (values.size() < 2) {
        putValue(field, values.empty() ? Value(QString()) : toExportValue(values.front()));
        return;
    }
    Obj list = putValue(field, NewArray());
    for (const QString& value : values)
        list.append(toExportValue(value));
    Obj indices = field.put("I", NewArray());
    for (int i = 0; i < int(options.size()); ++i)
        if (std::ranges::count(values, options[std::size_t(i)].exportValue))
            indices.append(i);
}

bool Field::isOn() const
{
    const auto currentState = _widget.find("AS").asName();
    return (currentState ? *currentState : inheritedValue(_widget, "V").asName().value_or("Off")) == onState(_widget);
}

void Field::setOn(bool isOn)
{
    const inner::EditLock lock(*_widget.document());
    inner::dropXfaForm(*_widget.document());
    const bool selectsOnlyOne = isOn && type() == FieldType::RadioButton;
    const QByteArray state = isOn ? onState(_widget) : "Off";
    WidgetPages pages;
    for (const Obj& field : groupOf(*this, pages))
        setState(field, state, selectsOnlyOne ? _widget : Obj());
}

// Some forms name the states of their buttons "0", "1" and so on, and list the matching texts in /Opt.
QString Field::optionName() const
{
    const QString state = QString::fromUtf8(onState(_widget));
    bool isIndex = false;
    const int index = state.toInt(&isIndex);
    return isIndex ? inheritedValue(_widget, "Opt").at(index).asText().value_or(state) : state;
}

bool Field::isSigned() const
{
    return type() == FieldType::Signature && inheritedValue(_widget, "V");
}

bool Field::has(FieldFlag flag) const
{
    // In the order of FieldFlag.
    constexpr std::array bits = {1 << 0, 1 << 12, 1 << 13, 1 << 22, 1 << 17, 1 << 18, 1 << 21, inner::combFlag};
    constexpr int maxCells = 1000; // limits the work for malformed files, which claim up to 2^31 cells
    return flagsOf(_widget) & bits.at(std::size_t(flag)) && (flag != FieldFlag::Comb || maxLength() <= maxCells);
}

int Field::maxLength() const
{
    return std::max(-1, inheritedValue(_widget, "MaxLen").asInt().value_or(-1));
}

CharacterAlignment Field::alignment() const
{
    Obj alignment = inheritedValue(_widget, "Q");
    if (!alignment && _widget)
        alignment = _widget.document()->catalog().find("AcroForm").find("Q");
    switch (alignment.asInt().value_or(0)) {
    case 1:
        return CharacterAlignment::Center;
    case 2:
        return CharacterAlignment::Right;
    default:
        return CharacterAlignment::Left;
    }
}

std::vector<QString> Field::options() const
{
    std::vector<QString> texts;
    std::ranges::transform(optionsOf(_widget), std::back_inserter(texts), &Option::displayText);
    return texts;
}

void Field::refreshAppearance()
{
    const inner::EditLock lock(*_widget.document());
    WidgetPages pages;
    regenerateAppearance(*this, pages);
    // Characters other than ASCII may be missing in the form's font.
    if (isToggle(type()) || (inner::showsValue(*this) && !std::ranges::all_of(text(), isAscii)))
        generateRequestedAppearances(*_widget.document(), pages);
}

std::vector<Field> PDFDoc::fields() const
{
    const inner::ReadLock lock(*this);
    std::vector<Field> fields;
    std::unordered_set<int> seen;
    const Obj list = catalog().find("AcroForm").find("Fields");
    for (int i = 0, count = list.size(); i < count; ++i)
        forEachWidget(list.at(i), seen, [&](const Obj& widget) { fields.emplace_back(widget); });
    return fields;
}

} // namespace rudu
