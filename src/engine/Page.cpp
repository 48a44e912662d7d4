#include <engine/Page.h>

#include <engine/ElementWriter.h>
#include <engine/inner/AppearanceSynthesis.h>
#include <engine/inner/ContentWriting.h>
#include <engine/inner/FieldText.h>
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

constexpr Rectangle2D usLetter(0, 0, 612, 792);

// Returns nothing if the box has no area.
std::optional<Rectangle2D> boxOf(const Obj& page, const char* key)
{
    const auto box = inheritedValue(page, key).asRectangle();
    return box && box->hasDimensions() ? box : std::nullopt;
}

// Removes a field from the form, together with parent fields that have no other children.
void removeFromForm(Obj field)
{
    for (bool isLast = true; isLast && field.isDict();) {
        const Obj parent = field.find("Parent");
        Obj siblings =
            parent.isDict() ? parent.find("Kids") : field.document()->catalog().find("AcroForm").find("Fields");
        const int count = siblings.size();
        const int index = inner::indexIn(siblings, field);
        if (index < count)
            siblings.eraseAt(index);
        isLast = index < count && count == 1;
        field = parent;
    }
}

// Returns the page's list of annotations for editing. Copies it if other pages use the same one, because the change
// would affect them, too.
Obj unsharedAnnotsOf(Obj page)
{
    const Obj list = page.find("Annots");
    if (!list.isArray())
        return page.put("Annots", NewArray());
    const PDFDoc& document = *page.document();
    if (!inner::Access::state(document).sharedAnnotLists.contains(list.number()))
        return list;
    return page.put("Annots", inner::Access::adopt(document, inner::call([&](fz_context* context) {
        return pdf_copy_array(context, inner::raw(list));
    })));
}

// Returns content that paints the form XObject scaled to the bounds, like the appearance of an annotation.
QByteArray paintFormInto(const Rectangle2D& bounds, Obj form, const Matrix2D& rotation, const Page& page)
{
    const Rectangle2D box = form.find("BBox").asRectangle().value_or(Rectangle2D());
    if (!box.hasDimensions() || !bounds.hasDimensions())
        return {};
    // The form's own matrix is applied when it is painted. `m` maps the result to the bounds.
    const Matrix2D own = form.find("Matrix").asMatrix().value_or(Matrix2D());
    const Matrix2D m = box.transform(own).bounds().computeTransformation(bounds) * rotation;
    form.put("Type", Name{"XObject"}); // optional for annotations, but some viewers need it in page content
    form.put("Subtype", Name{"Form"});
    QByteArray content = "q ";
    for (const double number : {m.m11, m.m12, m.m21, m.m22, m.m31, m.m32})
        content += QByteArray::number(number, 'f', 6) + ' ';
    return content + "cm /" + inner::addResource(page, "XObject", form) + " Do Q\n";
}

// Removes the background and border from the appearance stream of a field, and returns them as a form XObject. Does not
// generate the text again, because its format may differ from the value: "1,234.50" for 1234.5. Only works if the
// background precedes the marked text (/Tx BMC), and returns null otherwise. Appearance streams that this program
// generates have the background after the mark.
Obj extractBackgroundForm(Annot widget)
{
    const Obj appearance = widget.appearance();
    const QByteArray content =
        appearance && !inner::needsGeneratedAppearance(widget) ? appearance.streamData() : QByteArray();
    const qsizetype text = content.indexOf("/Tx BMC");
    if (text <= 0)
        return {};
    const QByteArray background = content.first(text);
    const QByteArrayList words = background.simplified().split(' ');
    // The text may depend on a graphics state that is set before it.
    if (words.count("q") != words.count("Q") || words.contains("cm"))
        return {};
    const auto copyWith = [&](const QByteArray& part) {
        Obj copy = appearance.document()->createStream(part);
        for (const char* key : {"BBox", "Matrix", "Resources"})
            if (const Obj value = appearance.find(key))
                copy.put(key, value);
        return copy;
    };
    widget.setAppearance(copyWith(content.sliced(text)));
    return copyWith(background);
}

// Removes the background of a field, and returns content that paints it on the page. Fields are displayed above the
// page, so their background would hide annotations that become part of the page's content.
QByteArray extractBackgroundContent(const Annot& widget, const Page& page)
{
    Obj obj = widget.obj();
    const Obj characteristics = obj.find("MK");
    const auto color = Color::fromComponents(characteristics.find("BG").asNumbers().value_or(std::vector<double>()));
    Field field = widget.field();
    const bool isText = inner::showsValue(field);
    if (!color || !(isText || (field.type() == FieldType::Signature && !widget.appearance())))
        return {};
    Obj own = obj.put("MK", NewDict()); // a new dictionary, because other fields may share the old one
    for (const QByteArray& key : characteristics.keys())
        if (key != "BG")
            own.put(key.constData(), characteristics.find(key.constData()));
    if (const Obj frame = isText ? extractBackgroundForm(widget) : Obj())
        return paintFormInto(widget.bounds(), frame, {}, page);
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
    return boxOf(_dictionary, "MediaBox").value_or(usLetter);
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
        annot.keepDisplayedPosition(before, rotation);
}

double Page::userUnit() const
{
    const double unit = _dictionary.find("UserUnit").asNumber().value_or(1);
    return unit > 0 ? std::clamp(unit, 0.001, 75'000.0) : 1;
}

Matrix2D Page::defaultMatrix(bool flipY) const
{
    const Rectangle2D box = cropBox();
    const PageRotation pageRotation = rotation();
    const bool isSideways = pageRotation == PageRotation::Clockwise90 || pageRotation == PageRotation::Clockwise270;
    const double width = isSideways ? box.height() : box.width();
    const double height = isSideways ? box.width() : box.height();
    // Rotates about the center of the box, which becomes the center of the displayed page.
    const Matrix2D upright = Matrix2D::createTranslation(-box.center()) * Matrix2D::createRotation(pageRotation)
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
    inner::sortByTabOrder(*this, fields);
    return fields;
}

void Page::insertAnnot(int index, const Annot& annot)
{
    const inner::EditLock lock(*_dictionary.document());
    unsharedAnnotsOf(_dictionary).insert(index, annot.obj());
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
    Obj list = unsharedAnnotsOf(_dictionary);
    const Obj entry = list.at(index);
    if (inner::call([&](fz_context* context) { return inner::isAnnotation(context, inner::raw(entry)); }))
        inner::Access::state(*_dictionary.document()).removed.insert(entry.number());
    list.eraseAt(index);
}

void Page::removeInvalidAnnots()
{
    std::vector<Annot> valid = annots();
    std::unordered_set<int> seen;
    const auto isInvalid = [&](const Annot& annot) {
        const int number = annot.obj().number();
        return !annot.isValid() || (number > 0 && !seen.insert(number).second);
    };
    if (std::erase_if(valid, isInvalid) == 0)
        return;
    const inner::EditLock lock(*_dictionary.document());
    Obj list = _dictionary.put("Annots", NewArray());
    for (const Annot& annot : valid)
        list.append(annot.obj());
}

void Page::flatten(const std::vector<Annot>& annots)
{
    const inner::EditLock lock(*_dictionary.document());
    // For signature fields without an appearance, MuPDF would generate a placeholder, which must not become part of the
    // page content.
    const auto lacksSignatureAppearance = [](const Annot& annot) {
        return annot.type() == AnnotType::Widget && annot.field().type() == FieldType::Signature && !annot.appearance();
    };
    // Stores the generated appearance of annotations without a usable appearance stream, because flattening needs it.
    for (const Annot& annot : annots) {
        if ((!annot.appearance() || inner::needsGeneratedAppearance(annot)) && !lacksSignatureAppearance(annot)
            && number() > 0)
            inner::generateAppearance(*this, annot);
        if (annot.type() == AnnotType::Widget && isToggle(annot.field().type()))
            inner::addCheckMarkFont(annot.appearance());
    }
    std::set<inner::ObjectId> flattened;
    std::vector<Rectangle2D> flattenedAreas;
    for (const Annot& annot : annots) {
        flattened.insert(inner::idOf(annot.obj()));
        flattened.insert(inner::idOf(annot.obj().find("Popup")));
        flattenedAreas.push_back(annot.bounds());
    }
    QByteArray content;
    for (Annot& field : fields()) {
        const Rectangle2D box = field.bounds();
        const auto isOver = [&](const Rectangle2D& area) { return area.intersectsWith(box); };
        if (flattened.contains(inner::idOf(field.obj())) || std::ranges::none_of(flattenedAreas, isOver))
            continue;
        content += extractBackgroundContent(field, *this);
        const auto isWithin = [&](const Rectangle2D& area) { return box.contains(area.center()); };
        // Without an appearance, MuPDF would draw its placeholder over a handwritten signature that was flattened.
        if (lacksSignatureAppearance(field) && std::ranges::any_of(flattenedAreas, isWithin))
            field.setAppearance(ElementWriter(*_dictionary.document()).finishForm({0, 0, box.width(), box.height()}));
    }
    for (const Annot& annot : annots)
        for (const Obj& form : {annot.appearance(), inner::invisibleTextOf(annot)})
            if (form && !annot.isHidden())
                content += paintFormInto(annot.bounds(), form, annot.noRotateTransform(rotation()), *this);
    if (!content.isEmpty())
        inner::addContent(*this, content);

    for (const Annot& annot : annots)
        if (annot.type() == AnnotType::Widget)
            removeFromForm(annot.obj());
    const std::vector<Annot> present = this->annots();
    for (int i = int(present.size()); i-- > 0;)
        if (flattened.contains(inner::idOf(present[std::size_t(i)].obj())))
            removeAnnot(i);
}

} // namespace rudu
