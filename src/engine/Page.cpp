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

// A box with an area, or nothing.
std::optional<Rectangle2D> boxOf(const Obj& page, const char* key)
{
    const auto box = inheritedValue(page, key).asRectangle();
    return box && box->hasDimensions() ? box : std::nullopt;
}

// With the fields above it that have no other.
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

// The list to change. Pages may have one in common: what is drawn on one of them would then stand on all.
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

// Content that paints the form so that it fills the box, as an annotation does.
QByteArray paintInto(const Rectangle2D& bounds, Obj form, const Matrix2D& turn, const Page& page)
{
    const Rectangle2D box = form.find("BBox").asRectangle().value_or(Rectangle2D());
    if (!box.hasDimensions() || !bounds.hasDimensions())
        return {};
    // The form's own matrix is applied when it is painted; this one carries the result into the box.
    const Matrix2D own = form.find("Matrix").asMatrix().value_or(Matrix2D());
    const Matrix2D m = box.transform(own).bounds().computeTransformation(bounds) * turn;
    form.put("Type", Name{"XObject"}); // annotations need not say it, but others do not paint it on a page without
    form.put("Subtype", Name{"Form"});
    QByteArray content = "q ";
    for (const double number : {m.m11, m.m12, m.m21, m.m22, m.m31, m.m32})
        content += QByteArray::number(number, 'f', 6) + ' ';
    return content + "cm /" + inner::addResource(page, "XObject", form) + " Do Q\n";
}

// Some values are shown in another way than they are stored: 1234.5 as "1,234.50". The drawing of a field marks its
// text, which stands behind background and border. The field keeps that; answers the rest. Null where nothing is
// marked, and where the mark comes first: the background may stand behind it, as in our own drawings.
Obj takeFrame(Annot widget)
{
    const Obj drawing = widget.appearance();
    const QByteArray content = drawing && !inner::isLeftToReader(widget) ? drawing.streamData() : QByteArray();
    const qsizetype text = content.indexOf("/Tx BMC");
    if (text <= 0)
        return {};
    const QByteArray frame = content.first(text);
    const QByteArrayList words = frame.simplified().split(' ');
    if (words.count("q") != words.count("Q") || words.contains("cm")) // the text needs what stands before it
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

// Fields lie above the page, so the background of one would hide what was written on it: it joins the page, too.
QByteArray takeBackground(const Annot& widget, const Page& page)
{
    Obj obj = widget.obj();
    const Obj look = obj.find("MK");
    const auto color = Color::fromComponents(look.find("BG").asNumbers().value_or(std::vector<double>()));
    Field field = widget.field();
    const bool isText = inner::showsValue(field);
    if (!color || !(isText || (field.type() == FieldType::Signature && !widget.appearance())))
        return {};
    Obj own = obj.put("MK", NewDict()); // other fields may have the same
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
    // Turned about the middle of the box, which then becomes the middle of the upright page.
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
    // Where a signature is missing, MuPDF's flag is all that there is to see.
    const auto isUnsigned = [](const Annot& annot) {
        return annot.type() == AnnotType::Widget && annot.field().type() == FieldType::Signature && !annot.appearance();
    };
    for (const Annot& annot : annots) { // as it was drawn so far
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
        if (isUnsigned(field) && std::ranges::any_of(writtenOn, isWithin)) // else the flag would come back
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
