#pragma once

#include <gtest/gtest.h>
#include <QFile>

// Reads a small sample file, which contains something that the engine would not write itself.
inline QByteArray sample(const QString& name)
{
    QFile file(QStringLiteral(SAMPLES_FOLDER "/%1").arg(name));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << name.toStdString();
    return file.readAll();
}
