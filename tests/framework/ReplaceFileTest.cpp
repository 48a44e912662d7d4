#include <framework/Errors.h>
#include <framework/ReplaceFile.h>
#include <gtest/gtest.h>

#include <barrier>
#include <csignal>
#include <fcntl.h>
#include <future>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QTemporaryDir>
#include <support/FullDisk.h>
#include <support/OrdinaryUser.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

class ReplaceFile : public testing::Test {
protected:
    QString path(const QString& name) const { return folder.filePath(name); }
    QString create(const QString& name, const QByteArray& content) const
    {
        QFile file(path(name));
        file.open(QIODevice::WriteOnly);
        file.write(content);
        return path(name);
    }
    static QByteArray read(const QString& path)
    {
        QFile file(path);
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    }
    static struct stat status(const QString& path)
    {
        struct stat result = {};
        stat(path.toStdString().c_str(), &result);
        return result;
    }
    static void setMode(const QString& path, mode_t mode) { EXPECT_EQ(chmod(path.toStdString().c_str(), mode), 0); }
    QStringList names() const
    {
        return QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }

    // The name of the lock file of a.pdf, which must stay the same in all versions of the program.
    static constexpr auto lockFile = ".quillmark-turn-49b732e3fec4da308144a178c11be0e2";

    // Returns the content of the lock file that a process leaves if it crashes while it replaces a file.
    QByteArray lockOfCrashedProcess() const
    {
        constexpr int size = 2'000'000;
        const auto file = create("a.pdf", "old");
        // The file has a second hard link, so it is overwritten in place. This exceeds the size limit of the process,
        // and the handler of SIGXFSZ ends it.
        EXPECT_EQ(::link(QFile::encodeName(file).constData(), QFile::encodeName(path("other")).constData()), 0);
        const pid_t child = fork();
        if (child == 0) {
            std::signal(SIGXFSZ, _exit);
            replaceFile(file, [](QIODevice& out) {
                out.write(QByteArray(size, 'n'));
                const rlimit limit{.rlim_cur = size / 2, .rlim_max = size / 2};
                setrlimit(RLIMIT_FSIZE, &limit);
            });
            _exit(0);
        }
        int result = 0;
        waitpid(child, &result, 0);
        EXPECT_EQ(WEXITSTATUS(result), SIGXFSZ);
        const auto lock = read(path(lockFile));
        EXPECT_FALSE(lock.isEmpty());
        for (const auto& name : names())
            QFile::remove(path(name));
        return lock;
    }

    QTemporaryDir folder;
};

// Makes all disks look like GVFS mounts to this thread: files can be created, but not modified.
void refuseWritingIntoFiles()
{
    sock_filter steps[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_openat, 0, 4),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[2])),
        BPF_STMT(BPF_ALU | BPF_AND | BPF_K, O_ACCMODE | O_CREAT | O_TMPFILE),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, O_RDWR, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | ENOTSUP),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter{std::size(steps), steps};
    EXPECT_EQ(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
    EXPECT_EQ(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter), 0);
}

} // namespace

TEST_F(ReplaceFile, killedProcessLeavesTheOldContentAndNoTempFile)
{
    const auto file = create("a.pdf", "old");
    const pid_t child = fork();
    if (child == 0) {
        replaceFile(file, [](QIODevice& out) {
            out.write(QByteArray(1 << 20, 'n'));
            raise(SIGKILL);
        });
        _exit(0);
    }
    int result = 0;
    waitpid(child, &result, 0);

    EXPECT_TRUE(WIFSIGNALED(result));
    EXPECT_EQ(read(file), "old");
    EXPECT_EQ(names(), QStringList("a.pdf"));
}

TEST_F(ReplaceFile, onlyOldTempFilesOfEndedProcessesAreRemoved)
{
    const pid_t child = fork();
    if (child == 0)
        _exit(0);
    waitpid(child, nullptr, 0);
    const auto file = create("a.pdf", "old");
    const auto running = QStringLiteral(".quillmark-%1-a").arg(getpid());
    const auto elsewhere = QStringLiteral(".quillmark-%1-b").arg(child);
    create(elsewhere, "new");
    for (const auto& name : {running, QStringLiteral(".quillmark-%1-c").arg(child), QStringLiteral(".quillmark-")}) {
        QFile old(create(name, "new"));
        old.open(QIODevice::ReadWrite);
        old.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime);
    }
    removeStaleTempFiles(file);
    QStringList left{".quillmark-", running, elsewhere, "a.pdf"};
    left.sort();
    EXPECT_EQ(names(), left);
}

TEST_F(ReplaceFile, failedWriteLeavesTheOldContentAndNoTempFile)
{
    const auto file = create("a.pdf", "old");
    const auto fail = [](QIODevice& out) {
        out.write("ne");
        throw FormatError("broken");
    };
    EXPECT_THROW(replaceFile(file, fail), FormatError);
    EXPECT_EQ(read(file), "old");
    EXPECT_EQ(names(), QStringList("a.pdf"));
}

// Temporary files on a disk that was unplugged are still there when it is mounted again. The next save removes them.
TEST_F(ReplaceFile, nextSaveRemovesOrphanedTempFiles)
{
    const auto file = create("a.pdf", "old");
    const auto breakOff = [&](QIODevice& out) {
        create(QFileInfo(static_cast<QSaveFile&>(out)).fileName() + ".part", "ne");
        throw StorageError("gone");
    };
    EXPECT_THROW(replaceFile(file, breakOff), StorageError);
    EXPECT_EQ(names().size(), 2);
    replaceFile(file, "new");
    EXPECT_EQ(names(), QStringList("a.pdf"));
}

TEST_F(ReplaceFile, fileThatWasChangedMeanwhileIsNotReplaced)
{
    const auto file = create("a.pdf", "old");
    const auto write = [&](QIODevice& out) {
        out.write("new");
        create("a.pdf", "newer");
    };
    EXPECT_THROW(replaceFile(file, write), StorageError);
    EXPECT_EQ(read(file), "newer");
    EXPECT_EQ(names(), QStringList("a.pdf"));
}

TEST_F(ReplaceFile, onlyOneOfSeveralConcurrentSavesSucceeds)
{
    folder = QTemporaryDir("/dev/shm/quillmark"); // in memory, because a disk would serialize the threads
    const auto staleLock = lockOfCrashedProcess();
    constexpr int people = 8;
    for (int round = 0; round < 20; ++round) {
        const auto file = create("a.pdf", "paper");
        create(lockFile, staleLock); // all threads try to remove it
        std::barrier together(people);
        const auto save = [&](int person) {
            const auto write = [&](QIODevice& out) {
                out.write("paper of " + QByteArray::number(person));
                together.arrive_and_wait();
            };
            try {
                replaceFile(file, write);
                return true;
            } catch (const StorageError&) {
                return false;
            }
        };
        std::vector<std::future<bool>> saves;
        for (int person = 0; person < people; ++person)
            saves.push_back(std::async(std::launch::async, save, person));
        QList<QByteArray> saved;
        for (int person = 0; person < people; ++person)
            if (saves[std::size_t(person)].get())
                saved << "paper of " + QByteArray::number(person);
        ASSERT_EQ(saved, QList{read(file)});
        ASSERT_EQ(names(), QStringList("a.pdf"));
    }
}

TEST_F(ReplaceFile, saveWaitsForTheLockUnlessItIsStale)
{
    const auto save = [file = create("a.pdf", "old")] { replaceFile(file, [](QIODevice& out) { out.write("new"); }); };
    create(lockFile, "");
    auto second = std::async(std::launch::async, save);
    EXPECT_EQ(second.wait_for(std::chrono::milliseconds(500)), std::future_status::timeout);
    create("a.pdf", "newer");
    QFile::remove(path(lockFile));
    EXPECT_THROW(second.get(), StorageError);
    EXPECT_EQ(read(path("a.pdf")), "newer");

    create(lockFile, "");
    save();
    EXPECT_EQ(read(path("a.pdf")), "new");
    EXPECT_EQ(names(), QStringList("a.pdf"));
}

TEST_F(ReplaceFile, onlyLocksOfEndedLocalProcessesAreRemovedImmediately)
{
    const QByteArray ended = lockOfCrashedProcess();
    const QByteArray process = ended.left(ended.indexOf(' '));
    struct Case {
        QByteArray lock;
        bool isRemoved;
    };
    const QByteArray ownProcess = QByteArray::number(getpid());
    const Case cases[] = {
        {ended, true},
        {ownProcess + ended.mid(process.size()), false},
        {QByteArray(ended).replace(QSysInfo::bootUniqueId(), QByteArray(36, '0')), false},
        {QByteArray(ended).replace("pid:[", "pid:[1"), false},
        {process, false},
    };
    for (const auto& [lock, isRemoved] : cases) {
        const auto file = create("a.pdf", "old");
        create(lockFile, lock);
        const auto save = [&] { replaceFile(file, [](QIODevice& out) { out.write("new"); }); };
        auto saved = std::async(std::launch::async, save);
        const auto isDone =
            saved.wait_for(std::chrono::milliseconds(isRemoved ? 5000 : 500)) == std::future_status::ready;
        EXPECT_EQ(isDone, isRemoved) << lock.toStdString();
        QFile::remove(path(lockFile));
        saved.get();
    }
}

TEST_F(ReplaceFile, partialWriteToAFullDiskIsReported)
{
    const auto file = create("a.json", "old");
    QString reason;
    try {
        const FullDisk disk(50'000);
        replaceFile(file, QByteArray(100'000, 'n'));
    } catch (const StorageError& error) {
        reason = QString::fromUtf8(error.what());
    }
    EXPECT_TRUE(reason.contains(qt_error_string(EFBIG))) << reason.toStdString();
    EXPECT_EQ(read(file), "old");
    EXPECT_EQ(names(), QStringList{"a.json"});
}

// The file has a second hard link, so it is overwritten in place, which fails halfway.
TEST_F(ReplaceFile, newContentIsKeptIfOverwritingInPlaceFails)
{
    constexpr int size = 2'000'000;
    const auto file = create(QString(247, 'n') + ".pdf", QByteArray(size, 'o'));
    ASSERT_EQ(::link(QFile::encodeName(file).constData(), QFile::encodeName(path("other")).constData()), 0);
    for (const char content : {'a', 'b'}) {
        std::optional<FullDisk> disk;
        EXPECT_THROW(replaceFile(file,
                         [&](QIODevice& out) {
                             out.write(QByteArray(size, content));
                             disk.emplace(size / 2);
                         }),
            StorageError);
    }
    QStringList kept;
    for (const QString& name : names().filter("Saved"))
        kept += QString::fromLatin1(read(path(name)));
    EXPECT_EQ(kept, QStringList({QString(size, 'a'), QString(size, 'b')}));
}

TEST_F(ReplaceFile, symlinksAreFollowedEvenToMissingFiles)
{
    const auto file = create("a.pdf", "old");
    QFile::link("a.pdf", path("link"));
    QFile::link("new.pdf", path("dangling"));

    replaceFile(path("link"), "new");
    replaceFile(path("dangling"), "first");

    EXPECT_TRUE(QFileInfo(path("link")).isSymLink());
    EXPECT_EQ(read(file), "new");
    EXPECT_EQ(read(path("new.pdf")), "first");
}

TEST_F(ReplaceFile, relativeSymlinkStartsAtTheRealFolderThatContainsIt)
{
    QDir(path("")).mkpath("disk/documents");
    QDir(path("")).mkpath("disk/archive");
    QDir(path("")).mkpath("archive");
    const auto meant = create("disk/archive/a.pdf", "old");
    const auto other = create("archive/a.pdf", "of somebody else");
    QFile::link("../archive/a.pdf", path("disk/documents/a.pdf"));
    QFile::link("disk/documents", path("Documents"));

    replaceFile(path("Documents/a.pdf"), "new");

    EXPECT_EQ(read(meant), "new");
    EXPECT_EQ(read(other), "of somebody else");
}

TEST_F(ReplaceFile, symlinkToANameThatIsNotUtf8IsRejected)
{
    const auto file = path("M").toStdString() + "\xfcll.pdf";
    ASSERT_EQ(::rename(create("a.pdf", "old").toStdString().c_str(), file.c_str()), 0);
    ASSERT_EQ(::symlink(file.c_str(), path("link.pdf").toStdString().c_str()), 0);

    EXPECT_THROW(replaceFile(path("link.pdf"), "new"), StorageError);

    EXPECT_EQ(names(), QStringList{"link.pdf"}); // Qt does not list the target, because of its name
    EXPECT_EQ(read(path("link.pdf")), "old");
    EXPECT_EQ(::unlink(file.c_str()), 0); // Qt cannot remove it either
}

TEST_F(ReplaceFile, hardLinksAreKept)
{
    const auto file = create("a.pdf", "old and long");
    const auto other = path("b.pdf");
    ASSERT_EQ(::link(QFile::encodeName(file).constData(), QFile::encodeName(other).constData()), 0);
    replaceFile(file, "new");
    EXPECT_EQ(read(other), "new");
    EXPECT_EQ(names(), (QStringList{"a.pdf", "b.pdf"}));
}

TEST_F(ReplaceFile, permissionsAttributesAndCreationDateAreKept)
{
    const auto file = create("a.pdf", "old");
    const auto name = file.toStdString();
    setMode(file, 0640);
    setxattr(name.c_str(), "user.tag", "blue", 4, 0);
    const auto created = creationDate(file);
    EXPECT_LE(qAbs(created.secsTo(QDateTime::currentDateTimeUtc())), 60);
    usleep(20000);

    replaceFile(file, "new");
    replaceFile(file, "newer");

    char tag[8] = {};
    getxattr(name.c_str(), "user.tag", tag, sizeof tag);
    EXPECT_STREQ(tag, "blue");
    EXPECT_EQ(status(file).st_mode & 07777, 0640U);
    EXPECT_EQ(creationDate(file), created);
}

// A default ACL of the folder applies to new files, and would give other users access to the saved file.
TEST_F(ReplaceFile, savedFileDoesNotInheritTheAclOfItsFolder)
{
    struct Entry {
        quint16 tag;
        quint16 permissions;
        quint32 id;
    };
    const struct {
        quint32 version;
        Entry entries[5];
    } acl{2, {{0x01, 7, ~0U}, {0x02, 7, 1234}, {0x04, 0, ~0U}, {0x10, 7, ~0U}, {0x20, 0, ~0U}}}; // user 1234: rwx
    const auto file = create("a.pdf", "old");
    setMode(file, 0640);
    if (setxattr(folder.path().toStdString().c_str(), "system.posix_acl_default", &acl, sizeof acl, 0) != 0)
        GTEST_SKIP() << "needs a file system with ACLs";

    replaceFile(file, "new");

    EXPECT_LT(getxattr(file.toStdString().c_str(), "system.posix_acl_access", nullptr, 0), 0);
    EXPECT_EQ(status(file).st_mode & 07777, 0640U);
}

TEST_F(ReplaceFile, readOnlyFilesDevicesAndMissingFoldersAreRejected)
{
    const auto file = create("a.pdf", "old");
    setMode(file, 0444);
    try {
        replaceFile(file, "new");
        ADD_FAILURE();
    } catch (const AccessDeniedError& error) {
        EXPECT_EQ(error.message(), "“a.pdf” is read-only.");
    }
    EXPECT_EQ(read(file), "old");
    EXPECT_THROW(replaceFile("/dev/null", "new"), StorageError);
    EXPECT_THROW(replaceFile(path("missing/a.pdf"), "new"), NotFoundError);
}

TEST_F(ReplaceFile, fileInAReadOnlyFolderIsOverwrittenInPlace)
{
    const auto file = create("a.pdf", "old and long");
    setMode(file, 0666);
    setMode(folder.path(), 0555);
    const auto before = status(file).st_ino;
    {
        const OrdinaryUser user;
        replaceFile(file, "new");
        EXPECT_THROW(replaceFile(path("b.pdf"), "new"), AccessDeniedError);
        const auto fail = [](QIODevice&) { throw FormatError("broken"); };
        EXPECT_THROW(replaceFile(file, fail), FormatError);
    }
    setMode(folder.path(), 0755);
    EXPECT_EQ(read(file), "new");
    EXPECT_EQ(status(file).st_ino, before);
}

TEST_F(ReplaceFile, concurrentWriteInAReadOnlyFolderIsReported)
{
    const auto file = create("a.pdf", "old");
    setMode(file, 0666);
    setMode(folder.path(), 0555);
    {
        const OrdinaryUser user;
        const auto other = std::async(std::launch::async, [&] {
            for (int tries = 0; read(file) != "new" && tries < 5000; ++tries)
                usleep(1000);
            create("a.pdf", "mix");
        });
        EXPECT_THROW(replaceFile(file, [](QIODevice& out) { out.write("new"); }), StorageError);
    }
    setMode(folder.path(), 0755);
}

TEST_F(ReplaceFile, ownerIsKept)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs a file that belongs to somebody else";
    const auto file = create("a.pdf", "old");
    const auto name = file.toStdString();
    chown(name.c_str(), 1234, 1234);
    setMode(file, 0666);
    setMode(folder.path(), 0777);

    replaceFile(file, "by root");
    EXPECT_EQ(status(file).st_uid, 1234U);
    {
        const OrdinaryUser user;
        replaceFile(file, "by another");
    }
    EXPECT_EQ(status(file).st_uid, 1234U);
    EXPECT_EQ(read(file), "by another");
    EXPECT_EQ(names(), QStringList("a.pdf"));
}

TEST_F(ReplaceFile, fileIsReplacedIfAGvfsMountCannotModifyIt)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs a file that belongs to somebody else";
    const auto file = create("a.pdf", "old");
    chown(file.toStdString().c_str(), 1234, 1234);
    setMode(file, 0666);
    setMode(folder.path(), 0777);
    const auto onShare = [&] {
        const OrdinaryUser user;
        refuseWritingIntoFiles();
        replaceFile(file, "new");
    };
    std::async(std::launch::async, onShare).get(); // the seccomp filter stays active until the thread ends
    EXPECT_EQ(read(file), "new");
    EXPECT_EQ(names(), QStringList("a.pdf"));
}

TEST_F(ReplaceFile, fileOnAWebDavMountIsUploadedWithGio)
{
    struct Case {
        QByteArray gio;
        std::string failure;
    };
    const Case cases[] = {
        {"cat \"$2\" > \"$3\"", ""},
        {"echo 'gio: file:///a: The server is full' >&2; exit 1", "The server is full"},
        {"head -c 1 \"$2\" > \"$3\"", "The server did not store the whole file."},
    };
    const auto commands = qgetenv("PATH");
    const auto runtime = qgetenv("XDG_RUNTIME_DIR");
    qputenv("PATH", folder.path().toUtf8() + ':' + commands);
    qputenv("XDG_RUNTIME_DIR", folder.path().toUtf8());
    QDir().mkpath(path("gvfs/dav:host=nas"));
    QFile::link(path("gvfs/dav:host=nas"), path("Share"));
    for (const auto& [gio, failure] : cases) {
        setMode(create("gio", "#!/bin/sh\n" + gio), 0755);
        const auto file = create("gvfs/dav:host=nas/a.pdf", "old");
        const auto before = status(file).st_ino;
        std::string reason;
        try {
            replaceFile(path("Share/a.pdf"), "new");
        } catch (const StorageError& error) {
            reason = error.what();
        }
        EXPECT_TRUE(failure.empty() ? reason.empty() : reason.ends_with(failure)) << reason;
        EXPECT_EQ(read(file) == "new", failure.empty());
        EXPECT_EQ(status(file).st_ino, before);
    }
    qputenv("PATH", commands);
    qputenv("XDG_RUNTIME_DIR", runtime);
}

TEST_F(ReplaceFile, fileNameMayHaveTheMaximumLength)
{
    const auto file = create(QString(251, 'n') + ".pdf", "old");
    replaceFile(file, "new");
    EXPECT_EQ(read(file), "new");
}
