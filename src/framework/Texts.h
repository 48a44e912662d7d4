#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

// Texts for people to read, in the numbers of their language, and the checks and conversions that Qt lacks.

// Pairs of hexadecimal digits; anything else throws.
QByteArray fromHexToByteArray(const QString& hex);

bool isValidEmailAddress(const QString& email);

// The letters that a ligature stands for; any other character is itself.
QString expandLigature(QChar character);

// Where a text was broken that goes on behind this line. Chinese, Japanese and Thai have no blanks to break at.
enum class LineBreak { BetweenWords, WithinWord, WithoutBlank };
LineBreak breakBehind(QStringView line);

// As a text field with several lines gives it back, though nobody has typed there.
QString editableLines(QString text);

// As much of a file's folder as tells it from others of its name: "Anna/Sheet 3" beside "Bert/Sheet 3". Without others
// the last part alone.
QString folderApart(const QString& path, const QStringList& namesakes);

// Picks the text for none, one or many; %1 in it is the count.
QString createCountLabel(
    qint64 count, const QString& emptyFormat, const QString& singularFormat, const QString& pluralFormat);

QString readableBytes(quint64 bytes);
QString readableKiloBytes(quint64 bytes);
QString readableMegaBytes(quint64 bytes);
QString readableGigaBytes(quint64 bytes);
// In the largest unit that gives one or more.
QString readableFileSize(quint64 bytes);

// Date and time where the user is, as the user writes them, without seconds. Empty for none.
QString readableDate(const QDateTime& date);
