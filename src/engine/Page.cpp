#include <engine/Page.h>

#include <engine/ElementWriter.h>
#include <engine/inner/FieldText.h>
#include <engine/inner/MadeAppearance.h>
#include <engine/inner/PageContent.h>
#include <engine/inner/PageTree.h>
#include <engine/inner/ScratchPage.h>
#include <engine/inner/TabOrder.h>
#include <geometry/Polygon2D.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_set>

namespace rudu {

using inner::inheritedValue;

namespace {

constexpr Rectangle2D letter(0, 0, 612, 792);

// Returns nothing if the box has no area.
std::optional<Rectangle2D> boxOf(const Obj& page, const char* key)
{
    const auto box = inheritedValue(page, key).asRectangle();
    return box && box->hasDimensions() ? box : std::nullopt;
}

// Also removes parent fields without other children.
void removeFromForm(Obj field)
{
    for (bool isLast = true; isLast && field.isDict();) {
        const Obj parent = field.find("Parent");
        Obj row = parent.isDict() ? parent.find("Kids") : field.document()->catalog().find("AcroForm").find("Fields");
        const int count = row.size();
        const int index = inner::indexIn(row, field);
        if (index < count)
            row.eraseAt(index);
        isLast = index < count && count == 1;
        field = parent;
    }
}

// Returns the page's list of annotations for editing. Copies it if other pages use the same one, because the change
// would affect them, too.
Obj ownAnnotsOf(Obj page)
{
    const Obj list = page.find("Annots");
    if (!list.isArray())
        return page.put("Annots", NewArray());
    const PDFDoc& document = *page.document();
    if (!inner::Access::state(document).commonAnnotations.contains(list.number()))
        return list;
    return page.put("Annots", inner::Access::adopt(document, inner::call([&](fz_context* context) {
        return pdf_copy_array(context, inner::raw(list));
    })));
}

// Returns content that paints the form XObject scaled to the bounds, like the appearance of an annotation.
QByteArray paintInto(const Rectangle2D& bounds, Obj form, const Matrix2D& turn, const Page& page)
{
    const Rectangle2D box = form.find("BBox").asRectangle().value_or(Rectangle2D());
    if (!box.hasDimensions() || !bounds.hasDimensions())
        return {};
    // The form's own matrix is applied when it is painted. `m` maps the result to the bounds.
    const Matrix2D own = form.find("Matrix").asMatrix().value_or(Matrix2D());
    const Matrix2D m = box.transform(own).bounds().computeTransformation(bounds) * turn;
    form.put("Type", Name{"XObject"}); // optional for annotations, but some viewers need it in page content
    form.put("Subtype", Name{"Form"});
    QByteArray content = "q ";
    for (const double number : {m.m11, m.m12, m.m21, m.m22, m.m31, m.m32})
        content += QByteArray::number(number, 'f', 6) + ' ';
    return content + "cm /" + inner::addResource(page, "XObject", form) + " Do Q\n";
}

// Removes the background and border from the appearance of a field, and returns them as a form XObject. The field keeps
// its text, because its format may differ from the value: "1,234.50" for 1234.5. Returns null unless the appearance
// marks the text (/Tx), and has content before the mark. Otherwise the background may be after the mark, as in
// appearances that this program generates.
Obj takeFrame(Annot widget)
{
    const Obj drawing = widget.appearance();
    const QByteArray content = drawing && !inner::isLeftToReader(widget) ? drawing.streamData() : QByteArray();
    const qsizetype text = content.indexOf("/Tx BMC");
    if (text <= 0)
        return {};
    const QByteArray frame = content.first(text);
    const QByteArrayList words = frame.simplified().split(' ');
    if (words.count("q") != words.count("Q") || words.contains("cm")) // the text needs the graphics state before it
        return {};
    const auto copyWith = [&](const QByteArray& part) {
        Obj copy = drawing.document()->createStream(part);
        for (const char* key : {"BBox", "Matrix", "Resources"})
            if (const Obj value = drawing.find(key))
                copy.put(key, value);
        return copy;
    };
    widget.setAppearance(copyWith(content.sliced(text)));
    return copyWith(frame);
}

// Removes the background of a field, and returns content that paints it on the page. Fields are displayed above the
// page, so their background would hide annotations that become part of the page's content.
QByteArray takeBackground(const Annot& widget, const Page& page)
{
    Obj obj = widget.obj();
    const Obj look = obj.find("MK");
    const auto color = Color::fromComponents(look.find("BG").asNumbers().value_or(std::vector<double>()));
    Field field = widget.field();
    const bool isText = inner::showsValue(field);
    if (!color || !(isText || (field.type() == FieldType::Signature && !widget.appearance())))
        return {};
    Obj own = obj.put("MK", NewDict()); // a new dictionary, because other fields may share the old one
    for (const QByteArray& key : look.keys())
        if (key != "BG")
            own.put(key.constData(), look.find(key.constData()));
    if (const Obj frame = isText ? takeFrame(widget) : Obj())
        return paintInto(widget.bounds(), frame, {}, page);
    if (isText)
        field.refreshAppearance();
    QByteArray content = "q ";
    for (const double part : {color->red, color->green, color->blue})
        content += QByteArray::number(part, 'f', 6) + ' ';
    content += "rg ";
    const Rectangle2D box = widget.bounds();
    for (const double part : {box.minX(), box.minY(), box.width(), box.height()})
        content += QByteArray::number(part, 'f', 6) + ' ';
    return content + "re f Q\n";
}

} // namespace

int Page::number() const
{
    return _dictionary ? inner::PageTree(*_dictionary.document()).numberOf(*this) : 0;
}

Rectangle2D Page::mediaBox() const
{
    return boxOf(_dictionary, "MediaBox").value_or(letter);
}

Rectangle2D Page::cropBox() const
{
    const Rectangle2D media = mediaBox();
    const Rectangle2D visible = boxOf(_dictionary, "CropBox").value_or(media).intersect(media);
    return visible.hasDimensions() ? visible : media;
}

void Page::setMediaBox(const Rectangle2D& box)
{
    _dictionary.put("MediaBox", box);
    inner::contentChanged(*this);
}

void Page::setCropBox(const Rectangle2D& box)
{
    _dictionary.put("CropBox", box);
    inner::contentChanged(*this);
}

PageRotation Page::rotation() const
{
    const int degrees = inheritedValue(_dictionary, "Rotate").asInt().value_or(0);
    return PageRotation((degrees / 90 % 4 + 4) % 4 * 90);
}

void Page::setRotation(PageRotation rotation)
{
    const inner::EditLock lock(*_dictionary.document());
    const PageRotation before = this->rotation();
    _dictionary.put("Rotate", int(rotation));
    for (Annot& annot : annots())
        annot.stayInPlace(before, rotation);
}

double Page::userUnit() const
{
    const double unit = _dictionary.find("UserUnit").asNumber().value_or(1);
    return unit > 0 ? std::clamp(unit, 0.001, 75'000.0) : 1;
}

Matrix2D Page::defaultMatrix(bool flipY) const
{
    const Rectangle2D box = cropBox();
    const PageRotation turn = rotation();
    const bool isSideways = turn == PageRotation::Clockwise90 || turn == PageRotation::Clockwise270;
    const double width = isSideways ? box.height() : box.width();
    const double height = isSideways ? box.width() : box.height();
    // Rotates about the center of the box, which becomes the center of the displayed page.
    const Matrix2D upright = Matrix2D::createTranslation(-box.center()) * Matrix2D::createRotation(turn)
        * Matrix2D::createTranslation({width / 2, height / 2});
    return flipY ? upright * Matrix2D::createFlipY({0, height / 2}) : upright;
}

int Page::annotCount() const
{
    return _dictionary.find("Annots").size();
}

Annot Page::annot(int index) const
{
    return Annot(_dictionary.find("Annots").at(index));
}

std::vector<Annot> Page::annots() const
{
    std::vector<Annot> annots;
    const Obj list = _dictionary.find("Annots");
    for (int i = 0, count = list.size(); i < count; ++i)
        annots.emplace_back(list.at(i));
    return annots;
}

std::vector<Annot> Page::fields() const
{
    std::vector<Annot> fields = annots();
    std::erase_if(fields, [](const Annot& annot) { return annot.type() != AnnotType::Widget || annot.isHidden(); });
    inner::sortByTabs(*this, fields);
    return fields;
}

void Page::insertAnnot(int index, const Annot& annot)
{
    const inner::EditLock lock(*_dictionary.document());
    ownAnnotsOf(_dictionary).insert(index, annot.obj());
    inner::Access::state(*_dictionary.document()).removed.erase(annot.obj().number());
    annot.obj().put("P", _dictionary);
}

void Page::appendAnnot(const Annot& annot)
{
    const inner::EditLock lock(*_dictionary.document());
    insertAnnot(annotCount(), annot);
}

void Page::removeAnnot(int index)
{
    const inner::EditLock lock(*_dictionary.document());
    Obj list = ownAnnotsOf(_dictionary);
    const Obj entry = list.at(index);
    if (inner::call([&](fz_context* context) { return inner::isAnnotation(context, inner::raw(entry)); }))
        inner::Access::state(*_dictionary.document()).removed.insert(entry.number());
    list.eraseAt(index);
}

void Page::tidyAnnots()
{
    std::vector<Annot> valid = annots();
    std::unordered_set<int> seen;
    const auto isUseless = [&](const Annot& annot) {
        const int number = annot.obj().number();
        return !annot.isValid() || (number > 0 && !seen.insert(number).second);
    };
    if (std::erase_if(valid, isUseless) == 0)
        return;
    const inner::EditLock lock(*_dictionary.document());
    Obj list = _dictionary.put("Annots", NewArray());
    for (const Annot& annot : valid)
        list.append(annot.obj());
}

void Page::removeAnnot(const Annot& annot)
{
    const inner::EditLock lock(*_dictionary.document());
    const std::vector<Annot> present = annots();
    const auto found = std::ranges::find(present, annot);
    if (found != present.end())
        removeAnnot(int(found - present.begin()));
}

void Page::flatten(const std::vector<Annot>& annots)
{
    const inner::EditLock lock(*_dictionary.document());
    // For signature fields without an appearance, MuPDF only draws a placeholder.
    const auto isUnsigned = [](const Annot& annot) {
        return annot.type() == AnnotType::Widget && annot.field().type() == FieldType::Signature && !annot.appearance();
    };
    for (const Annot& annot : annots) { // keeps the appearance that was displayed so far
        if ((!annot.appearance() || inner::isLeftToReader(annot)) && !isUnsigned(annot) && number() > 0)
            inner::drawForReader(*this, annot);
        if (annot.type() == AnnotType::Widget && isSwitch(annot.field().type()))
            inner::mendTick(annot.appearance());
    }
    std::set<inner::Place> gone;
    std::vector<Rectangle2D> writtenOn;
    for (const Annot& annot : annots) {
        gone.insert(inner::placeOf(annot.obj()));
        gone.insert(inner::placeOf(annot.obj().find("Popup")));
        writtenOn.push_back(annot.bounds());
    }
    QByteArray content;
    for (Annot& field : fields()) {
        const Rectangle2D box = field.bounds();
        const auto isOver = [&](const Rectangle2D& area) { return area.intersectsWith(box); };
        if (gone.contains(inner::placeOf(field.obj())) || std::ranges::none_of(writtenOn, isOver))
            continue;
        content += takeBackground(field, *this);
        const auto isWithin = [&](const Rectangle2D& area) { return box.contains(area.center()); };
        if (isUnsigned(field) && std::ranges::any_of(writtenOn, isWithin)) // or the placeholder would return
            field.setAppearance(ElementWriter(*_dictionary.document()).finishForm({0, 0, box.width(), box.height()}));
    }
    for (const Annot& annot : annots)
        for (const Obj& form : {annot.appearance(), inner::wordsBehindShapes(annot)})
            if (form && !annot.isHidden())
                content += paintInto(annot.bounds(), form, annot.uprightTurn(rotation()), *this);
    if (!content.isEmpty())
        inner::addContent(*this, content, inner::Layer::Above);

    for (const Annot& annot : annots)
        if (annot.type() == AnnotType::Widget)
            removeFromForm(annot.obj());
    const std::vector<Annot> present = this->annots();
    for (int i = int(present.size()); i-- > 0;)
        if (gone.contains(inner::placeOf(present[std::size_t(i)].obj())))
            removeAnnot(i);
}

} // namespace rudu
