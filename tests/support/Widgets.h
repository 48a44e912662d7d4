#pragma once

#include <engine/Field.h>
#include <engine/PDFDoc.h>

// Adds a form field to the page. `type` is its /FT: "Tx", "Btn" or "Ch". If `parent` is set, adds a widget that shows
// this existing field in another place, instead of a new field (see `addParentField`).
inline rudu::Annot addWidget(rudu::PDFDoc& engine, int pageNumber, const Rectangle2D& bounds, const char* type,
    const QString& name, int flags = 0, rudu::Obj parent = {})
{
    rudu::Annot widget = engine.createAnnot(rudu::AnnotType::Widget, bounds);
    rudu::Obj form = engine.catalog().find("AcroForm");
    if (!form) {
        form = engine.catalog().put("AcroForm", rudu::NewDict());
        form.put("Fields", rudu::NewArray());
        form.put("DA", QStringLiteral("0 0 1 rg /Helv 12 Tf"));
    }
    if (parent) {
        widget.obj().put("Parent", parent);
        parent.find("Kids").append(widget.obj());
    } else {
        widget.obj().put("FT", rudu::Name{type});
        widget.obj().put("T", name);
        widget.obj().put("Ff", flags);
        form.find("Fields").append(widget.obj());
    }
    engine.page(pageNumber).appendAnnot(widget);
    return widget;
}

inline rudu::Obj addParentField(rudu::PDFDoc& engine, const char* type, const QString& name, int flags = 0)
{
    // Creates the field as a widget, because that adds it to the form. Then removes it from the page, because a parent
    // field is not displayed itself.
    rudu::Annot first = addWidget(engine, 1, {}, type, name, flags);
    rudu::Page page = engine.page(1);
    page.removeAnnot(int(page.annots().size()) - 1);
    first.obj().put("Kids", rudu::NewArray());
    return first.obj();
}
