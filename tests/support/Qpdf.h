#pragma once

#include <gtest/gtest.h>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

// Validates the engine's output with qpdf, and creates files that the engine cannot write itself.
namespace qpdf {

inline QByteArray run(const QByteArray& pdf, const QStringList& options, bool answersFile, int* exitCode = nullptr)
{
    const QTemporaryDir folder;
    QFile input(folder.filePath("in.pdf"));
    EXPECT_TRUE(input.open(QIODevice::WriteOnly) && input.write(pdf) == pdf.size());
    input.close();
    const QString output = folder.filePath("out.pdf");
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(
        "qpdf", QStringList(input.fileName()) + options + (answersFile ? QStringList(output) : QStringList()));
    EXPECT_TRUE(process.waitForFinished()) << "qpdf is missing";
    if (exitCode)
        *exitCode = process.exitCode();
    if (!answersFile)
        return process.readAll();
    QFile result(output);
    EXPECT_TRUE(result.open(QIODevice::ReadOnly)) << process.readAll().toStdString();
    return result.readAll();
}

inline void expectValid(const QByteArray& pdf, const QString& password = {})
{
    int exitCode = -1;
    const QByteArray report = run(pdf, {"--check", "--password=" + password}, false, &exitCode);
    EXPECT_EQ(exitCode, 0) << report.toStdString();
}

inline QByteArray encrypted(const QByteArray& pdf, const QString& userPassword, const QString& ownerPassword)
{
    return run(pdf, {"--encrypt", userPassword, ownerPassword, "256", "--"}, true);
}

} // namespace qpdf
