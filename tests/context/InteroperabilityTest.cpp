#include "DocumentsFixture.h"

#include <document/SearchQueries.h>
#include <support/Poppler.h>
#include <support/Qpdf.h>
#include <support/Samples.h>

namespace {

// Checks what other programs find in the files that this one writes, also after a restart.
class InteroperabilityTest : public DocumentsTest {
protected:
    Doc openTabWith(const QByteArray& content)
    {
        replaceFile(path("a.pdf"), content);
        return openTab(fileRecord("a.pdf"));
    }
    Doc reopen()
    {
        restart();
        const auto doc = documents().selectedContextDoc().value();
        await(doc->onRendered());
        return doc;
    }
    QByteArray workingCopyOf(const Doc& doc) const
    {
        return *readFile(doc->scratch()->directory()->path() + "/Document.pdf");
    }
};

} // namespace

TEST_F(InteroperabilityTest, otherProgramsFindAllText)
{
    const QByteArray modern = sample("references-as-a-stream.pdf");
    const auto variant = [&](const QStringList& options) {
        return qpdf::run(modern, QStringList("--object-streams=generate") + options, true);
    };
    struct Case {
        const char* name;
        QByteArray file;
    };
    for (const Case& c : {Case{"as it is", modern}, Case{"all objects in streams", variant({})},
             Case{"protected", variant({"--encrypt", "", "owner", "128", "--use-aes=y", "--"})},
             Case{"protected, with empty streams", sample("protected-empty-stream.pdf")}}) {
        SCOPED_TRACE(c.name);
        // The expected text is read from the original file, because Poppler 25 finds no text after an empty encrypted
        // stream.
        const QString text = poppler::text(c.file);
        const auto expectWhole = [&](const QByteArray& pdf) {
            qpdf::expectValid(pdf);
            EXPECT_EQ(poppler::text(pdf), text);
        };
        auto doc = openTabWith(c.file);
        await(annotate(*doc, 1));
        await(doc->saveScratch());
        expectWhole(workingCopyOf(doc));

        doc = reopen();
        await(annotate(*doc, doc->pageCount.value()));
        EXPECT_EQ(save(doc), Response::Successful);
        expectWhole(contentOf("a.pdf"));
        EXPECT_TRUE(contentOf("a.pdf").startsWith(c.file));
        EXPECT_EQ(close(doc), Response::Successful);
    }
}

TEST_F(InteroperabilityTest, keepsSignatureValidUnlessUserAgrees)
{
    const auto isValid = [&] {
        QProcess process;
        process.start("pdfsig", {path("a.pdf")});
        EXPECT_TRUE(process.waitForFinished());
        return process.readAll().contains("Signature is Valid");
    };
    const auto isRemovedReadable = [&] { return contentOf("a.pdf").contains("only for us"); };
    auto doc = openTabWith(sample("signed.pdf"));
    await(annotate(*doc, 1));
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_TRUE(isValid());
    doc = reopen();
    await(annotate(*doc, 1));
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_TRUE(isValid());
    EXPECT_EQ(user().shown, std::vector<QString>());

    const auto elements = doc->getPage(1)->searchAnnotations({});
    await(doc->deleteElements({elements[1]}));
    user().answers = {false};
    for (int time = 0; time < 2; ++time) { // the question is asked only once
        EXPECT_EQ(save(doc), Response::Successful);
        EXPECT_TRUE(isValid() && isRemovedReadable());
    }
    EXPECT_EQ(user().shown.size(), 1u);

    user().answers = {false};
    program().fileService->picks.push_back(doc->sourceFile()->data);
    EXPECT_EQ(await(documents().saveDocumentAs(doc, {.isOptimized = true})).status, Response::Canceled);
    EXPECT_TRUE(isValid());

    doc = reopen();
    user().answers = {true};
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_FALSE(isValid() || isRemovedReadable());
    qpdf::expectValid(contentOf("a.pdf"));

    user().shown.clear();
    await(turn(*doc));
    EXPECT_EQ(save(doc), Response::Successful);
    EXPECT_TRUE(user().shown.empty()) << "There is no signature left to end.";
}

// Repairing a signed file would move bytes that the signature covers.
TEST_F(InteroperabilityTest, doesNotOverwriteDamagedSignedFile)
{
    const QByteArray file = sample("signed.pdf") + QByteArray(5000, '\0');
    auto doc = openTabWith(file);
    await(annotate(*doc, 1));
    doc = reopen();
    EXPECT_EQ(save(doc), Response::Canceled); // the user picks no other file name
    EXPECT_EQ(contentOf("a.pdf"), file);
}
