#include "PdfFixture.h"

#include <document/MarkupHistory.h>
#include <document/SearchQueries.h>
#include <pdf/PdfRuduPage.h>
#include <QTimeZone>

namespace {

struct Markup {
    int pageNumber;
    const char* author;
    const char* modified;
    const char* words = "";
};

class MarkupHistoryTest : public PdfTest {
protected:
    std::shared_ptr<PdfRuduDocument> documentWith(const std::vector<Markup>& markups) const
    {
        const auto engine = rudu::PDFDoc::open(numberedPdf(4));
        for (const Markup& markup : markups) {
            rudu::Annot annotation = engine->createAnnot(rudu::AnnotType::Square, {10, 10, 50, 50});
            if (markup.author)
                annotation.setTitle(QString::fromUtf8(markup.author));
            annotation.setContents(QString::fromUtf8(markup.words));
            annotation.obj().erase("M");
            if (markup.modified)
                annotation.setModificationDate(date(markup.modified));
            engine->page(markup.pageNumber).appendAnnot(annotation);
        }
        rudu::Annot link = engine->createAnnot(rudu::AnnotType::Link, {10, 10, 50, 50});
        engine->page(1).appendAnnot(link);
        return open(QStringLiteral("a.pdf"), engine->saveToBuffer());
    }
    static QDateTime date(const char* text) { return QDateTime::fromString(QString::fromUtf8(text), Qt::ISODate); }
    // Returns "page:count/index" for each page, with the index of the most recent markup. For example, "1:3/2" means
    // that the most recent of three markups on page 1 is its third annotation.
    static std::string summary(const MarkupHistoryData& history)
    {
        QStringList pages;
        for (const auto& page : history.pages)
            pages += QStringLiteral("%1:%2/%3")
                         .arg(page.pageNumber)
                         .arg(page.markupCount)
                         .arg(page.mostRecentMarkup->index());
        return pages.join(' ').toStdString();
    }
};

TEST_F(MarkupHistoryTest, containsTheMostRecentMarkupOfEachPage)
{
    const auto document = documentWith({
        {1, "A", "2026-03-08T10:00:00Z"},
        {1, "B", "2026-03-12T10:00:00Z"},
        {1, nullptr, "2026-03-09T10:00:00Z"},
        {3, "A", nullptr},
        {3, "C", "2026-03-10T23:30:00-02:00"}, // already March 11 in UTC
        {3, "A", "2026-03-01T10:00:00Z"},
        {4, "  ", nullptr},
    });
    const auto from = date("2026-03-10T12:00:00-02:00");
    const auto to = date("2026-03-08T12:00:00-02:00");
    const QDateTime withoutMidnight(QDate(2026, 3, 8), QTime(12, 0), QTimeZone("America/Havana"));
    const struct {
        MarkupHistoryFilters filters;
        std::string pages;
        std::set<QString> authors;
    } cases[] = {
        {{}, "1:3/1 3:3/1 4:1/0", {"A", "B", "C"}},
        {{"A", {}, {}, {}}, "1:3/2 3:3/2", {"A", "B", "C"}},
        {{"Nobody", {3}, {}, {}}, "", {"A", "C"}},
        {{{}, {}, from, to}, "1:3/2 3:3/1", {"A", "B", "C"}},
        {{{}, {}, from, {}}, "1:3/1 3:3/1 4:1/0", {"A", "B", "C"}},
        {{{}, {}, withoutMidnight, withoutMidnight}, "1:3/0", {"A", "B", "C"}},
    };
    for (const auto& row : cases) {
        const MarkupHistoryData history = document->getMarkupHistory(row.filters, {});
        EXPECT_EQ(summary(history), row.pages);
        EXPECT_EQ(history.authors, row.authors);
    }
}

// The latest comment of a page is reported even if a newer annotation has none.
TEST_F(MarkupHistoryTest, containsTheLatestCommentOfEachPage)
{
    const auto document = documentWith({
        {1, "A", "2026-03-08T10:00:00Z", "The first try"},
        {1, "B", "2026-03-09T10:00:00Z", "Please check"},
        {1, "A", "2026-03-12T10:00:00Z"},
    });
    EXPECT_EQ(document->getMarkupHistory({}, {}).pages.at(0).newestNote, "Please check");
    EXPECT_EQ(document->getMarkupHistory({"A", {}, {}, {}}, {}).pages.at(0).newestNote, "The first try");
}

TEST_F(MarkupHistoryTest, itCanBeCancelled)
{
    const auto document = documentWith({{1, "A", nullptr}});
    std::stop_source stop;
    stop.request_stop();
    EXPECT_THROW(document->getMarkupHistory({}, stop.get_token()), CanceledError);
}

} // namespace
