#pragma once

#include <document/PageTextLayoutBuilder.h>
#include <document/TextSelectionArgs.h>
#include <support/FakePage.h>
#include <support/Printing.h>

// Builds text trees from characters that are 10 wide and 10 high. `toPage` is applied to all positions, for example to
// rotate the text.
class TextFixture {
public:
    Matrix2D toPage;

    // Adds a line that starts at `left`, with its baseline at `y`.
    void addLine(const QString& text, double y, int flowId = 0, int paragraphId = 0, double left = 0)
    {
        _builder.beginLine(flowId, paragraphId);
        double x = left;
        for (const QString& word : text.split(u' ')) {
            _builder.beginWord();
            for (const char32_t letter : word.toStdU32String()) {
                const Rectangle2D box(x, y, x + 10, y + 10);
                _builder.commitCharacter(box.toQuadrilateral().transform(toPage), letter);
                x += 10;
            }
            _builder.commitWord();
            x += 10;
        }
        _builder.commitLine();
    }

    std::shared_ptr<const DocumentTextElement> root() { return _builder.extractRoot(); }

private:
    PageTextLayoutBuilder _builder{std::make_shared<FakePage>()};
};
