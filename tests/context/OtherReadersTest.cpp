#include "DocumentsFixture.h"

#include <support/Poppler.h>
#include <support/Qpdf.h>
#include <support/Samples.h>

namespace {

// What other programs find in the files that this one writes, also when it was closed in between.
class OtherReadersTest : public DocumentsTest {
protected:
    Doc openTabWith(const QByteArray& content)
    {
        replaceFile(path("a.pdf"), content);
        return openTab(fileRecord("a.pdf"));
    }
    QByteArray workingCopyOf(const Doc& doc) const
    {
        return *readFile(doc->scratch()->directory()->path() + "/Document.pdf");
    }
};

} // namespace

TEST_F(OtherReadersTest, nothingIsMissingAfterARestart)
{
    const QByteArray modern = sample("references-as-a-stream.pdf");
    const auto variant = [&](const QStringList& options) {
        return qpdf::run(modern, QStringList("--object-streams=generate") + options, true);
    };
    struct Case {
        const char* name;
        QByteArray file;
        QString text;
    };
    const auto twice = QStringLiteral("Modern file Modern file");
    for (const Case& c : {Case{"as it is", modern, twice}, Case{"all objects in streams", variant({}), twice},
             Case{"protected", variant({"--encrypt", "", "owner", "128", "--use-aes=y", "--"}), twice},
             Case{"protected, with empty streams", sample("protected-empty-stream.pdf"), "Confidential"}}) {
        SCOPED_TRACE(c.name);
        const auto expectWhole = [&](const QByteArray& pdf) {
            qpdf::expectValid(pdf);
            EXPECT_EQ(poppler::text(pdf).toStdString(), c.text.toStdString());
        };
        auto doc = openTabWith(c.file);
        await(annotate(*doc, 1));
        await(doc->saveScratch());
        expectWhole(workingCopyOf(doc));

        restart();
        doc = documents().selectedContextDoc().value();
        await(annotate(*doc, doc->pageCount.value()));
        EXPECT_EQ(save(doc), Response::Successful);
        expectWhole(contentOf("a.pdf"));
        EXPECT_EQ(close(doc), Response::Successful);
    }
}
