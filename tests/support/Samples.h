#pragma once

#include <gtest/gtest.h>
#include <QFile>

// A small file that this program's own engine would not write.
inline QByteArray sample(const QString& name)
{
    QFile file(QStringLiteral(SAMPLES_FOLDER "/%1").arg(name));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << name.toStdString();
    return file.readAll();
}
