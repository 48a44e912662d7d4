#include "Disk.h"

#include <framework/Errors.h>

#include <csignal>
#include <exiv2/exiv2.hpp>
#include <fcntl.h>
#include <QBuffer>
#include <QImage>
#include <QProcess>
#include <sys/resource.h>
#include <sys/stat.h>

namespace {

using FileWrapperTest = Disk;

} // namespace

TEST_F(FileWrapperTest, textIsReplacedAppendedAndRead)
{
    const auto file = createFile("a.txt", "something longer");
    await(file->writeText("äö"));
    await(file->appendText("\r\n"));
    await(file->appendText({}));
    EXPECT_EQ(read(file->path()), "äö\r\n");
    EXPECT_EQ(await(file->readText()), "äö\r\n");
    await(file->writeText({}));
    EXPECT_EQ(await(file->getSize()), 0U);
}

TEST_F(FileWrapperTest, fileTypeIsDerivedFromTheName)
{
    const auto file = makeShared<FileWrapper>(create("My %1.tar.PDF"), StorageType::External);
    EXPECT_EQ(file->toString(), "Quillmark.FileWrapper (My %1.tar.PDF)");
    EXPECT_EQ(file->extension(), ".PDF");
    EXPECT_EQ(file->contentType(), "application/pdf");
    EXPECT_FALSE(file->fileType().isEmpty());
}

TEST_F(FileWrapperTest, byteOrderMarkDeterminesTheEncoding)
{
    EXPECT_EQ(await(createFile("8.txt", "\xEF\xBB\xBF\xC3\xA4")->readText()), "ä");
    EXPECT_EQ(await(createFile("16.txt", QByteArray("\xFF\xFE\xE4\x00", 4))->readText()), "ä");
}

TEST_F(FileWrapperTest, appendsKeepTheOrderOfTheCalls)
{
    const auto file = createFile("log.txt");
    QByteArray expected;
    std::vector<Task<>> tasks;
    for (int i = 0; i < 200; ++i) {
        tasks.push_back(file->appendText(QString::number(i) + u'\n'));
        expected += QByteArray::number(i) + '\n';
    }
    await(all(tasks));
    EXPECT_EQ(read(file->path()), expected);
}

// The system kills the process during the write, after the first megabyte.
TEST_F(FileWrapperTest, oldContentRemainsIfTheProgramIsKilledWhileWriting)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a forked process would have no pool threads
    if (!qEnvironmentVariableIsSet("FILE_TO_WRITE"))
        qputenv("FILE_TO_WRITE", create("a.pdf", "old").toUtf8());
    const auto file = makeShared<FileWrapper>(qEnvironmentVariable("FILE_TO_WRITE"), StorageType::External);
    QBuffer source;
    source.setData(QByteArray(8 << 20, 'n'));
    source.open(QIODevice::ReadOnly);
    const std::function<void()> writes[] = {
        [&] { await(file->writeText(QString::fromLatin1(source.data()))); },
        [&] { await(file->copyFrom(source)); },
    };
    for (const auto& write : writes) {
        const auto writeAndDie = [&] {
            const rlimit limit{1 << 20, 1 << 20};
            setrlimit(RLIMIT_FSIZE, &limit);
            write();
        };
        EXPECT_EXIT(writeAndDie(), testing::KilledBySignal(SIGXFSZ), "");
        EXPECT_EQ(read(file->path()), "old");
    }
    qunsetenv("FILE_TO_WRITE");
}

TEST_F(FileWrapperTest, writingToAReadOnlyFileFailsImmediately)
{
    const auto file = createFile("a.pdf", "old");
    const auto other = createFile("b.pdf", "new");
    const auto writer = await(file->openWrite());
    await(file->setReadOnlyProperty(true));
    EXPECT_TRUE(file->isReadOnly());

    QBuffer source;
    source.open(QIODevice::ReadOnly);
    const std::function<void()> writes[] = {
        [&] { await(file->openWrite(), 100); },
        [&] { await(file->writeText("new"), 100); },
        [&] { await(file->appendText("new"), 100); },
        [&] { await(file->copyFrom(source), 100); },
        [&] { await(file->copyFrom(other), 100); },
        [&] { await(other->rename("a.pdf"), 100); },
    };
    for (const auto& write : writes) {
        try {
            write();
            ADD_FAILURE() << "was not refused";
        } catch (const AccessDeniedError& error) {
            EXPECT_EQ(error.message(), "“a.pdf” is read-only.");
        }
    }
    EXPECT_EQ(read(file->path()), "old");
    await(file->setReadOnlyProperty(false));
    EXPECT_FALSE(file->isReadOnly());
}

// Linux refuses to write to an executable that is running (ETXTBSY).
TEST_F(FileWrapperTest, writingIsRetriedWhileAnotherProgramUsesTheFile)
{
    const auto path = this->path("program");
    ASSERT_TRUE(QFile::copy("/bin/sleep", path));
    QProcess program;
    program.start(path, {"30"});
    ASSERT_TRUE(program.waitForStarted());

    const auto file = makeShared<FileWrapper>(path, StorageType::External);
    const auto writing = file->writeText("new");
    EXPECT_FALSE(waitUntil([&] { return writing.isDone(); }, 300));
    program.kill();
    program.waitForFinished();
    await(writing);
    EXPECT_EQ(read(path), "new");
}

TEST_F(FileWrapperTest, missingFileHasNoSizeAndNoDateAndCannotBeOpened)
{
    const auto file = createFile("a.pdf");
    await(file->remove(true));
    EXPECT_EQ(await(file->getSize()), 0U);
    EXPECT_FALSE(await(file->getDateModified()).isValid());
    EXPECT_THROW(await(file->openRead(), 200), NotFoundError);
    EXPECT_THROW(await(file->writeText("x"), 200), NotFoundError);
    EXPECT_THROW(await(createFile("b.pdf")->copyTo(file), 200), NotFoundError);
}

// Some archives and network mounts set this date for all files, and Qt reports it as invalid.
TEST_F(FileWrapperTest, fileDatedAtTheStartOf1970HasAValidDate)
{
    const auto file = createFile("a.pdf");
    constexpr timespec dates[2] = {};
    ASSERT_EQ(::utimensat(AT_FDCWD, qUtf8Printable(file->path()), dates, 0), 0);
    EXPECT_EQ(await(file->getDateModified()), QDateTime::fromSecsSinceEpoch(0));
}

TEST_F(FileWrapperTest, fileCanBeReplacedWhileItIsRead)
{
    const auto file = createFile("a.pdf", "old content");
    const auto copy = createFile("b.pdf", "new");
    const auto reader = await(file->openRead());
    EXPECT_EQ(reader->read(4), "old ");

    await(file->copyFrom(copy));

    EXPECT_EQ(reader->readAll(), "content");
    EXPECT_EQ(read(file->path()), "new");
}

TEST_F(FileWrapperTest, canceledCopyDoesNotChangeTheTarget)
{
    std::stop_source source;
    source.request_stop();
    const auto target = createFile("a.pdf", "old");
    EXPECT_THROW(await(createFile("b.pdf", "new")->copyTo(target, source.get_token())), CanceledError);
    EXPECT_EQ(read(target->path()), "old");
}

TEST_F(FileWrapperTest, renameReplacesAnExistingFileAndRejectsPaths)
{
    const auto file = createFile("a.pdf", "a");
    create("b.pdf", "b");
    await(file->rename("b.pdf"));
    EXPECT_EQ(file->path(), path("b.pdf"));
    EXPECT_EQ(await(file->readText()), "a");
    EXPECT_EQ(names(), QStringList("b.pdf"));
    for (const auto* name : {"", "..", "../c.pdf", "/c.pdf", "sub/c.pdf"})
        EXPECT_THROW(await(file->rename(name)), ArgumentError) << name;
}

TEST_F(FileWrapperTest, onlyTheUsersFilesAreMovedToTheTrash)
{
    const auto bin = qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files/";
    const auto usersFile = createFile("letter.pdf", "dear");
    const std::shared_ptr<IFile> scratch = makeShared<FileWrapper>(create("scratch.pdf"), StorageType::Local);
    await(usersFile->remove());
    await(scratch->remove());
    EXPECT_EQ(names(), QStringList());
    EXPECT_EQ(read(bin + "letter.pdf"), "dear");
    EXPECT_FALSE(QFile::exists(bin + "scratch.pdf"));
}

TEST_F(FileWrapperTest, imagePropertiesAreReadFromTheMetadata)
{
    const auto file = createFile("photo.jpg");
    QImage(30, 20, QImage::Format_RGB32).save(file->path());
    const auto bare = await(file->getImageProperties());
    EXPECT_EQ(bare.width, 30U);
    EXPECT_EQ(bare.height, 20U);
    EXPECT_FALSE(bare.dateTaken || bare.latitude);
    EXPECT_EQ(bare.orientation, PhotoOrientation::Unspecified);

    const auto image = Exiv2::ImageFactory::open(file->path().toStdString());
    Exiv2::ExifData exif;
    exif["Exif.Image.Orientation"] = std::uint16_t(6);
    exif["Exif.Image.Model"] = "Pocket 2";
    exif["Exif.Photo.DateTimeOriginal"] = "2019:05:04 10:11:12";
    exif["Exif.Photo.OffsetTimeOriginal"] = "+02:00";
    exif["Exif.GPSInfo.GPSLatitude"] = "33/1 30/1 36/1";
    exif["Exif.GPSInfo.GPSLatitudeRef"] = "S";
    Exiv2::XmpData xmp;
    xmp["Xmp.dc.title"] = "lang=\"x-default\" At the beach";
    xmp["Xmp.dc.subject"] = "sea";
    xmp["Xmp.dc.subject"] = "sand";
    xmp["Xmp.xmp.Rating"] = "4";
    image->setExifData(exif);
    image->setXmpData(xmp);
    image->writeMetadata();

    const auto properties = await(file->getImageProperties());
    EXPECT_EQ(properties.orientation, PhotoOrientation::Rotate270);
    EXPECT_EQ(properties.cameraModel, "Pocket 2");
    EXPECT_EQ(properties.dateTaken, QDateTime(QDate(2019, 5, 4), QTime(8, 11, 12), Qt::UTC));
    EXPECT_NEAR(properties.latitude.value_or(0), -33.51, 1e-9);
    EXPECT_EQ(properties.title, "At the beach");
    EXPECT_EQ(properties.keywords, (std::vector<QString>{"sea", "sand"}));
    EXPECT_EQ(properties.rating, 75U);
}
