#include "Disk.h"

#include <framework/Errors.h>

namespace {

using DirectoryWrapperTest = Disk;

} // namespace

TEST_F(DirectoryWrapperTest, pathsOutsideOfTheFolderAreRejected)
{
    create("Data/a.pdf");
    create("Data2/b.pdf");
    const auto folder = makeShared<DirectoryWrapper>(path("Data"), StorageType::Local);
    const QString leaving[] = {
        "..", "../Data2/b.pdf", "x/../../Data2/b.pdf", path("Data2/b.pdf"), path("Data/../Data2/b.pdf"), path("Data")};
    for (const auto& name : leaving) {
        EXPECT_THROW(await(folder->getFile(name)), NotFoundError) << name.toStdString();
        EXPECT_THROW(await(folder->createFile(name, CollisionOption::ReplaceExisting)), NotFoundError);
        EXPECT_THROW(await(folder->remove(name)), NotFoundError);
        EXPECT_THROW(await(folder->exists(name)), NotFoundError);
        EXPECT_THROW(await(folder->createOrOpenDirectory(name)), NotFoundError);
    }
    for (const auto* name : {"", ".", "./"})
        EXPECT_THROW(await(folder->remove(name)), ArgumentError) << name;
    EXPECT_TRUE(QFile::exists(path("Data2/b.pdf")));
    EXPECT_TRUE(QFile::exists(path("Data/a.pdf")));
}

TEST_F(DirectoryWrapperTest, filesAreFoundByRelativePathAbsolutePathAndSymlink)
{
    create("sub/deep/a.pdf", "a");
    QFile::link(path("sub/deep"), path("link"));
    const auto folder = directory(StorageType::Roaming);
    for (const auto& name : {QString("sub/deep/a.pdf"), path("sub/deep/a.pdf"), QString("link/a.pdf")}) {
        const auto file = await(folder->getFile(name));
        ASSERT_TRUE(file) << name.toStdString();
        EXPECT_EQ(await(file->readText()), "a");
        EXPECT_EQ(file->storageType(), StorageType::Roaming);
    }
    EXPECT_FALSE(await(folder->getFile("sub")));
    EXPECT_FALSE(await(folder->getFile("none")));
    EXPECT_TRUE(await(folder->exists("sub")));
}

TEST_F(DirectoryWrapperTest, collisionOptionIsAppliedToExistingFiles)
{
    const auto folder = directory();
    const auto first = await(folder->createFile("new/a.tar.gz", CollisionOption::FailIfExists));
    await(first->writeText("first"));

    const auto second = await(folder->createFile("new/a.tar.gz", CollisionOption::GenerateUniqueName));
    EXPECT_EQ(second->name(), "a.tar (2).gz");
    EXPECT_EQ(await(folder->createFile("new/a.tar.gz", CollisionOption::GenerateUniqueName))->name(), "a.tar (3).gz");
    EXPECT_THROW(await(folder->createFile("new/a.tar.gz", CollisionOption::FailIfExists)), StorageError);
    EXPECT_EQ(await(await(folder->createFile("new/a.tar.gz", CollisionOption::OpenIfExists))->readText()), "first");
    EXPECT_EQ(await(await(folder->createFile("new/a.tar.gz", CollisionOption::ReplaceExisting))->readText()), "");
    EXPECT_THROW(await(folder->createFile("new", CollisionOption::OpenIfExists)), StorageError);
}

TEST_F(DirectoryWrapperTest, deleteAnyRemovesOnlyMatchingItems)
{
    const struct {
        QString filter;
        QStringList left;
    } cases[] = {
        {"*.jpg", {"0001-2.png", "noextension", "sub"}},
        {"0001-*.png", {"a.JPG", "b.jpg", "noextension", "sub"}},
        {"*.*", {}},
    };
    for (const auto& [filter, left] : cases) {
        for (const auto* name : {"a.JPG", "b.jpg", "0001-2.png", "noextension", "sub/deep.jpg"})
            create(name);
        EXPECT_EQ(await(directory()->deleteAny(filter)), 5 - left.size());
        EXPECT_EQ(names(), left);
    }
    EXPECT_EQ(await(directory()->deleteAny("*.*")), 0U);
}

TEST_F(DirectoryWrapperTest, removingASymlinkKeepsItsTarget)
{
    create("sub/a.pdf");
    QFile::link(path("sub"), path("link"));
    EXPECT_TRUE(await(directory()->remove("link")));
    EXPECT_FALSE(await(directory()->remove("link")));
    EXPECT_TRUE(QFile::exists(path("sub/a.pdf")));
}

TEST_F(DirectoryWrapperTest, changesAreReportedUntilTheSubscriptionEnds)
{
    create("sub/a.pdf");
    const auto folder = makeShared<DirectoryWrapper>(path("sub"), StorageType::Local);
    int first = 0;
    int second = 0;
    auto firstSubscription = folder->subscribeChanged([&] { ++first; });
    {
        const auto secondSubscription = folder->subscribeChanged([&] { ++second; });
        create("sub/b.pdf");
        EXPECT_TRUE(waitUntil([&] { return first && second; }));
    }
    await(folder->rename("other"));
    first = second = 0;
    create("other/c.pdf");
    EXPECT_TRUE(waitUntil([&] { return first > 0; }));
    EXPECT_EQ(second, 0);

    // A handler ends the subscription of another one while both are being notified.
    auto last = folder->subscribeChanged([&] { firstSubscription.reset(); });
    create("other/d.pdf");
    EXPECT_TRUE(waitUntil([&] { return first > 1; }));
}

TEST_F(DirectoryWrapperTest, renameReplacesAnExistingFolder)
{
    create("a/new.pdf");
    create("b/old.pdf");
    const auto folder = makeShared<DirectoryWrapper>(path("a"), StorageType::Local);
    await(folder->rename("a"));
    await(folder->rename("b"));
    EXPECT_EQ(names(), QStringList("b"));
    EXPECT_TRUE(await(folder->exists("new.pdf")));
    EXPECT_FALSE(await(folder->exists("old.pdf")));
}

TEST_F(DirectoryWrapperTest, foldersAreListedFirstAndHiddenItemsSkipped)
{
    create("b.pdf");
    create("A.pdf");
    create("sub/deep.pdf");
    create(".hidden");
    QFile::link("/dev/null", path("device"));
    QStringList found;
    for (const auto& item : await(directory(StorageType::Temporary)->getItems())) {
        found << item->name();
        EXPECT_EQ(item->itemType() == DirectoryItemType::Directory, item->name() == "sub");
        EXPECT_EQ(item->storageType(), StorageType::Temporary);
    }
    EXPECT_EQ(found, (QStringList{"sub", "A.pdf", "b.pdf"}));
}
