#pragma once

#include <gtest/gtest.h>
#include <QDir>
#include <QImage>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QXmlStreamReader>

// Reads and renders files with Poppler, to check that other viewers can use what this program writes.
namespace poppler {

inline void store(const QByteArray& pdf, const QString& path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(pdf) == pdf.size());
}

inline QImage draw(const QByteArray& pdf, int pageNumber = 1)
{
    const QTemporaryDir folder;
    store(pdf, folder.filePath("in.pdf"));
    const QString page = QString::number(pageNumber);
    const QStringList options = {
        "-r", "72", "-png", "-singlefile", "-f", page, folder.filePath("in.pdf"), folder.filePath("out")};
    EXPECT_EQ(QProcess::execute("pdftoppm", options), 0);
    const QImage image(folder.filePath("out.png"));
    EXPECT_FALSE(image.isNull());
    return image.convertToFormat(QImage::Format_RGB32);
}

// Returns all text, as a search finds it. Right-to-left text is in reading order.
inline QString text(const QByteArray& pdf)
{
    const QTemporaryDir folder;
    store(pdf, folder.filePath("in.pdf"));
    QProcess process;
    process.start("pdftotext", {folder.filePath("in.pdf"), "-"});
    EXPECT_TRUE(process.waitForFinished());
    static const QRegularExpression directionMarks(QStringLiteral("[\\x{202A}-\\x{202E}]"));
    return QString::fromUtf8(process.readAllStandardOutput()).remove(directionMarks).simplified();
}

// Returns the bookmarks with their pages, as in "a-2 b-5(c-6)", where "c" is a child of "b".
inline QString bookmarks(const QByteArray& pdf)
{
    const QTemporaryDir folder;
    store(pdf, folder.filePath("in.pdf"));
    QProcess process;
    process.start("pdftohtml", {"-xml", "-i", "-stdout", folder.filePath("in.pdf")});
    EXPECT_TRUE(process.waitForFinished());
    QXmlStreamReader xml(process.readAllStandardOutput());
    QString bookmarks;
    while (!xml.atEnd()) {
        xml.readNext();
        if (xml.name() == u"outline") {
            bookmarks += xml.isStartElement() ? '(' : ')';
        } else if (xml.name() == u"item" && xml.isStartElement()) {
            const auto page = xml.attributes().value(QStringLiteral("page")).toString();
            bookmarks += (bookmarks.endsWith('(') ? "" : " ") + xml.readElementText() + '-' + page;
        }
    }
    return bookmarks.mid(1).chopped(1); // removes the outer brackets
}

// Returns the largest difference of a color channel between corresponding pixels of the two pages, from 0 to 255.
inline int difference(const QByteArray& pdf1, const QByteArray& pdf2, int pageNumber = 1)
{
    const QImage image1 = draw(pdf1, pageNumber);
    const QImage image2 = draw(pdf2, pageNumber);
    EXPECT_EQ(image1.size(), image2.size());
    int largest = 0;
    for (int y = 0; y < image1.height(); ++y)
        for (int x = 0; x < image1.width(); ++x) {
            const QRgb a = image1.pixel(x, y);
            const QRgb b = image2.pixel(x, y);
            largest = std::max(
                {largest, std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)), std::abs(qBlue(a) - qBlue(b))});
        }
    return largest;
}

} // namespace poppler
