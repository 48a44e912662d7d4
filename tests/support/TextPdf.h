#pragma once

#include <engine/PDFDoc.h>

#include <vector>

// Creates a PDF file with one line of text on each page. An empty line leaves its page empty.
inline QByteArray textPdf(const std::vector<QByteArray>& lines)
{
    const auto engine = rudu::PDFDoc::create();
    for (const QByteArray& line : lines) {
        const rudu::Page page = engine->createPage({0, 0, 612, 792});
        rudu::Obj dictionary = page.obj();
        dictionary.put("Contents", engine->createStream("BT /F 12 Tf 72 40 Td (" + line + ") Tj ET"));
        rudu::Obj font =
            dictionary.put("Resources", rudu::NewDict()).put("Font", rudu::NewDict()).put("F", rudu::NewDict());
        font.put("Type", rudu::Name{"Font"});
        font.put("Subtype", rudu::Name{"Type1"});
        font.put("BaseFont", rudu::Name{"Helvetica"});
        engine->appendPage(page);
    }
    return engine->saveToBuffer();
}
