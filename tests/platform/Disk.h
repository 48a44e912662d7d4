#pragma once

#include <framework/SharedObject.h>
#include <gtest/gtest.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <support/Await.h>

#include <QFile>
#include <QTemporaryDir>

// Provides a folder for each test, and short functions to create and read files in it.
class Disk : public testing::Test {
protected:
    QString path(const QString& name) const { return _folder.filePath(name); }
    QString create(const QString& name, const QByteArray& content = {}) const
    {
        QDir(_folder.path()).mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return path(name);
    }
    std::shared_ptr<IFile> createFile(const QString& name, const QByteArray& content = {}) const
    {
        return makeShared<FileWrapper>(create(name, content), StorageType::External);
    }
    std::shared_ptr<DirectoryWrapper> directory(StorageType type = StorageType::External) const
    {
        return makeShared<DirectoryWrapper>(_folder.path(), type);
    }
    static QByteArray read(const QString& path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("no such file");
    }
    QStringList names() const
    {
        return QDir(_folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }

private:
    const QTemporaryDir _folder;
};
