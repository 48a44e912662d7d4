#include <context/documents/ThumbCache.h>
#include <framework/SharedObject.h>
#include <gtest/gtest.h>
#include <platform/DirectoryWrapper.h>
#include <QTemporaryDir>
#include <support/Await.h>

namespace {

class ThumbCacheTest : public testing::Test {
protected:
    // Each thumbnail contains the number of the call that rendered it.
    std::shared_ptr<ThumbCache> create(std::shared_ptr<IDirectory> directory)
    {
        const auto render = [this](quint32, quint32, quint32, std::stop_token) { return renderNext(); };
        return std::make_shared<ThumbCache>(render, std::move(directory));
    }
    Task<QByteArray> renderNext()
    {
        const auto picture = QByteArray::number(++rendered);
        if (slow)
            co_await slow->task();
        co_return picture;
    }
    static QByteArray get(ThumbCache& cache, quint32 page) { return await(cache.getThumb(page, 10, 10)); }

    QTemporaryDir folder;
    const std::shared_ptr<IDirectory> directory = makeShared<DirectoryWrapper>(folder.path(), StorageType::Local);
    int rendered = 0;
    std::optional<TaskSource<>> slow;
};

TEST_F(ThumbCacheTest, keepsThumbnailsUntilPagesChange)
{
    for (const bool isInMemory : {false, true}) {
        SCOPED_TRACE(isInMemory);
        rendered = 0;
        const auto cache = create(isInMemory ? nullptr : directory);
        for (const quint32 page : {1, 2, 3, 10, 1, 2, 3, 10})
            get(*cache, page);
        EXPECT_EQ(rendered, 4);
        EXPECT_TRUE(waitUntil([&] { return QDir(folder.path()).count() == (isInMemory ? 2u : 6u); }));

        cache->invalidateThumbs({2});
        cache->invalidateThumbs({3, 10, 20});
        EXPECT_EQ(get(*cache, 1), "1");
        EXPECT_EQ(get(*cache, 2), "5");
        EXPECT_EQ(get(*cache, 10), "6");
        await(cache->clearCache());
        EXPECT_EQ(get(*cache, 1), "7");
        await(cache->clearCache());
    }
}

TEST_F(ThumbCacheTest, rendersLatestRequestFirst)
{
    std::vector<quint32> drawn;
    const TaskSource<> end;
    const auto render = [&](quint32 page, quint32, quint32, std::stop_token) -> Task<QByteArray> {
        drawn.push_back(page);
        co_await end.task();
        co_return QByteArray("picture");
    };
    const auto cache = std::make_shared<ThumbCache>(render, nullptr);
    std::stop_source scrolledAway;
    std::vector<Task<QByteArray>> pictures;
    for (quint32 page = 1; page <= 50; ++page)
        pictures.push_back(cache->getThumb(page, 10, 10, page == 49 ? scrolledAway.get_token() : std::stop_token()));
    scrolledAway.request_stop();
    EXPECT_EQ(drawn.size(), 3u);
    end.complete();
    for (const auto& picture : pictures)
        EXPECT_EQ(await(picture).isEmpty(), &picture == &pictures[48]);
    ASSERT_EQ(drawn.size(), 49u);
    EXPECT_EQ(drawn[3], 50u);
    EXPECT_EQ(drawn[4], 48u);
}

TEST_F(ThumbCacheTest, replacesTooSmallThumbnails)
{
    const auto drawPng = [this](quint32, quint32 width, quint32, std::stop_token) -> Task<QByteArray> {
        ++rendered;
        QByteArray header("\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\0\0\0\0\1", 24);
        header[19] = char(width);
        co_return header;
    };
    const auto cache = std::make_shared<ThumbCache>(drawPng, directory);
    for (const quint32 width : {50, 100, 80, 100})
        await(cache->getThumb(1, width, 200));
    EXPECT_EQ(rendered, 2);
    await(cache->clearCache());
}

TEST_F(ThumbCacheTest, slowPageDoesNotBlockOtherDocuments)
{
    slow.emplace();
    const auto early = create(directory)->getThumb(1, 10, 10);
    ASSERT_TRUE(waitUntil([&] { return rendered == 1; }));
    const auto end = *std::exchange(slow, std::nullopt);
    const QTemporaryDir otherFolder;
    const auto other = create(makeShared<DirectoryWrapper>(otherFolder.path(), StorageType::Local));
    const auto picture = other->getThumb(1, 10, 10);
    EXPECT_TRUE(waitUntil([&] { return picture.isDone(); }));
    end.complete();
    EXPECT_EQ(await(early), "1");
    EXPECT_EQ(await(picture), "2");
}

TEST_F(ThumbCacheTest, returnsThumbnailThatCannotBeStored)
{
    ASSERT_TRUE(QDir(folder.path()).mkdir("4.jpg")); // makes every write fail
    EXPECT_EQ(get(*create(directory), 4), "1");
}

TEST_F(ThumbCacheTest, doesNotCacheOutdatedThumbnail)
{
    const auto cache = create(directory);
    slow.emplace();
    const auto early = cache->getThumb(4, 10, 10);
    ASSERT_TRUE(waitUntil([&] { return rendered == 1; }));
    cache->invalidateThumbs({4});
    slow->complete();
    EXPECT_EQ(await(early), "1");
    EXPECT_EQ(get(*cache, 4), "2");
}

} // namespace
