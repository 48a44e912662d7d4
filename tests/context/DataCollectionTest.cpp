#include <context/DataCollection.h>
#include <gtest/gtest.h>
#include <platform/DirectoryWrapper.h>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <support/Await.h>

namespace {

struct Note {
    QString text;

    QJsonObject toJson() const { return {{"Text", text}}; }
    void readJson(const QJsonObject& json)
    {
        text = json["Text"].toString();
        if (text.isEmpty())
            throw FormatError("A note without a text.");
    }
};

class DataCollectionTest : public testing::Test {
protected:
    QString path() const { return _folder.filePath("Notes.json"); }
    QByteArray content(const QString& name = "Notes.json") const
    {
        QFile file(_folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("no such file");
    }
    void write(const QByteArray& content) const
    {
        QFile file(_folder.filePath("Notes.json"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }
    Task<> add(const QString& text) { return notes.add(std::make_shared<Note>(text)); }
    QString texts() const
    {
        QStringList texts;
        for (const auto& note : notes.items())
            texts << note->text;
        return texts.join(' ');
    }

private:
    const QTemporaryDir _folder;

protected:
    DataCollection<Note> notes{makeShared<DirectoryWrapper>(_folder.path(), StorageType::Local), "Notes.json"};
};

} // namespace

TEST_F(DataCollectionTest, combinesSavesIntoOneWrite)
{
    QElapsedTimer time;
    time.start();
    await(add("a"));
    const auto first = notes.save();
    await(add("b"));
    const auto second = notes.save();
    await(add("c"));
    const auto third = notes.save();
    EXPECT_FALSE(first.isDone());
    EXPECT_TRUE(second.isDone() && third.isDone());
    EXPECT_EQ(content(), "no such file");

    await(first);
    EXPECT_GE(time.elapsed(), 1000);
    EXPECT_EQ(content(), R"([{"Text":"a"},{"Text":"b"},{"Text":"c"}])");
}

TEST_F(DataCollectionTest, flushWritesPendingSave)
{
    await(add("a"));
    const auto save = notes.save();
    await(notes.flush());
    EXPECT_EQ(content(), R"([{"Text":"a"}])");
    EXPECT_TRUE(save.isDone()); // the list can be destroyed now
    write("mine");
    await(notes.flush());
    EXPECT_EQ(content(), "mine"); // nothing has changed, so nothing is written
}

TEST_F(DataCollectionTest, flushRepeatsFailedWrite)
{
    await(add("a"));
    ASSERT_TRUE(QDir().mkdir(path())); // makes every write fail
    EXPECT_ANY_THROW(await(notes.saveNow()));
    ASSERT_TRUE(QDir().rmdir(path()));
    await(notes.flush());
    EXPECT_EQ(content(), R"([{"Text":"a"}])");

    ASSERT_TRUE(QFile::remove(path()));
    await(notes.saveNow());
    EXPECT_EQ(content(), R"([{"Text":"a"}])");
}

TEST_F(DataCollectionTest, loadsOnlyValidRecords)
{
    struct {
        QByteArray content;
        int count;
        QString texts;
        QByteArray movedAside;
    } const cases[] = {
        {"", 0, "old", "no such file"},
        {" null\n", 0, "old", "no such file"},
        {"[]", 0, "", "no such file"},
        {R"([{"Text":"a"},{"Text":""},3,{"Text":"refused"},{"Text":"b","More":1}])", 2, "a b", "no such file"},
        {R"([{"Text":"a"})", 0, "old", R"([{"Text":"a"})"},
        {R"({"Text":"a"})", 0, "old", R"({"Text":"a"})"},
    };
    for (const auto& [text, count, texts, movedAside] : cases) {
        SCOPED_TRACE(text.constData());
        write(text);
        await(notes.reset({std::make_shared<Note>("old")}));
        const auto accept = [](auto note) -> Task<bool> { co_return note->text != "refused"; };
        EXPECT_EQ(await(notes.load(accept)), count);
        EXPECT_EQ(this->texts(), texts);
        EXPECT_EQ(content("Notes.json.malformed"), movedAside);
        QFile::remove(path() + ".malformed");
    }
}

TEST_F(DataCollectionTest, keepsAllMalformedFiles)
{
    for (const char* text : {"[1", "[2"}) {
        write(text);
        await(notes.load());
    }
    EXPECT_EQ(content("Notes.json.malformed"), "[1");
    EXPECT_EQ(content("Notes.json.2.malformed"), "[2");
}
