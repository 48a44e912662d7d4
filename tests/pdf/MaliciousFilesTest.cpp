#include "PdfFixture.h"

#include <document/IPdfWidget.h>
#include <document/PageStructureArgs.h>
#include <document/SearchQueries.h>
#include <pdf/PdfRuduPage.h>

namespace {

using rudu::Name;
using rudu::NewArray;
using rudu::NewDict;
using rudu::Obj;

// Returns an array that contains the same object `count` times.
Obj listOf(rudu::PDFDoc& document, const Obj& one, int count)
{
    Obj list = document.createObject(NewArray());
    for (int i = 0; i < count; ++i)
        list.append(one);
    return list;
}

Obj annotation(rudu::PDFDoc& document, rudu::AnnotType type)
{
    rudu::Annot annot = document.createAnnot(type, {10, 10, 50, 50});
    Obj form = document.createStream("0 0 9 9 re f");
    form.put("BBox", Rectangle2D(0, 0, 9, 9));
    annot.setAppearance(form);
    return annot.obj();
}

void inkWithRepeatedStroke(rudu::PDFDoc& document)
{
    Obj ink = annotation(document, rudu::AnnotType::Ink);
    const Obj stroke = document.createObject(std::vector<double>(20'000, 1));
    ink.put("InkList", listOf(document, stroke, 20'000));
    document.page(1).appendAnnot(rudu::Annot(ink));
}

void annotationThatRepliesToItself(rudu::PDFDoc& document)
{
    Obj square = annotation(document, rudu::AnnotType::Square);
    square.put("Popup", square);
    square.put("IRT", square);
    document.page(1).obj().put("Annots", listOf(document, square, 5000));
}

void manyNullAnnotations(rudu::PDFDoc& document)
{
    document.page(1).obj().put("Annots", listOf(document, Obj(), 100'000));
}

void pageTreeWithRepeatedNodes(rudu::PDFDoc& document)
{
    Obj node = document.createObject(NewDict());
    node.put("Type", Name{"Pages"});
    node.put("Kids", listOf(document, document.page(1).obj(), 1000));
    Obj root = document.catalog().find("Pages");
    for (int i = 0; i < 10'000; ++i) {
        Obj twin = document.createObject(NewDict());
        for (const QByteArray& key : node.keys())
            twin.put(key.constData(), node.find(key.constData()));
        root.find("Kids").append(twin);
    }
}

void viewportsWithRepeatedName(rudu::PDFDoc& document)
{
    Obj viewport = document.createObject(NewDict());
    viewport.put("Name", document.createObject(QString(100'000, 'm')));
    document.page(1).obj().put("VP", listOf(document, viewport, 30'000));
}

void cyclicNameTree(rudu::PDFDoc& document)
{
    Obj names = document.createObject(NewDict());
    names.put("Kids", listOf(document, names, 20'000));
    document.catalog().put("Names", NewDict()).put("Dests", names);
    for (int i = 0; i < 1000; ++i) {
        Obj link = annotation(document, rudu::AnnotType::Link);
        link.put("Dest", QByteArray("anywhere"));
        document.page(1).appendAnnot(rudu::Annot(link));
    }
}

class MaliciousFilesTest : public PdfTest { };

} // namespace

// Malicious files of a few kilobytes that would need hours or all memory if all references were followed.
TEST_F(MaliciousFilesTest, doNotExhaustTimeOrMemory)
{
    for (const auto set : {inkWithRepeatedStroke, annotationThatRepliesToItself, manyNullAnnotations,
             pageTreeWithRepeatedNodes, viewportsWithRepeatedName, cyclicNameTree}) {
        const auto engine = rudu::PDFDoc::create();
        for (int i = 0; i < 2; ++i)
            engine->appendPage(engine->createPage({0, 0, 100, 100}));
        set(*engine);
        const auto document = open(QStringLiteral("trap.pdf"), engine->saveToBuffer());
        const auto page = document->getPage(1);
        EXPECT_FALSE(await(page->renderThumbnail(20, 20, true, false)).isEmpty());
        (void)page->formFields();
        (void)page->searchViewports();
        if (const auto annotations = page->searchAnnotations({}); !annotations.empty())
            document->remove(annotations.front());
        document->duplicatePages(PagesDuplicateArgs({1}, 2));
        document->deletePages(PagesDeleteArgs({1}));
        EXPECT_FALSE(document->ruduDocument()->saveToBuffer().isEmpty());
    }
}
