#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

// Text functions that Qt lacks: formatting for the user's locale, checks and conversions.

// Converts pairs of hexadecimal digits. Throws if the text contains anything else.
QByteArray fromHexToByteArray(const QString& hex);

bool isValidEmailAddress(const QString& email);

// Returns the letters of a ligature. Returns any other character unchanged.
QString expandLigature(QChar character);

// How a line is joined with the next one: with a space, without its final hyphen, or unchanged, as in Chinese, Japanese
// and Thai.
enum class LineBreak { BetweenWords, WithinWord, WithoutSpace };
// Without `nextLine`, each hyphen after a letter counts as hyphenation.
LineBreak lineBreakAfter(QStringView line, QStringView nextLine = {});

// Normalizes line breaks and spaces like a multi-line text field, so that text can be compared with an unedited field.
QString normalizedForTextField(QString text);

// Returns the part of the folder path that distinguishes a file from others of the same name: "Anna/Sheet 3" if there
// is also "Bert/Sheet 3". Without such files, returns only the name of the folder.
QString distinguishingFolder(const QString& path, const QStringList& pathsWithSameName);

// Returns the text for a count of none, one or many. The count replaces %1.
QString createCountLabel(
    qint64 count, const QString& emptyFormat, const QString& singularFormat, const QString& pluralFormat);

QString readableBytes(quint64 bytes);
QString readableKiloBytes(quint64 bytes);
QString readableMegaBytes(quint64 bytes);
QString readableGigaBytes(quint64 bytes);
// Uses the largest unit in which the size is at least 1.
QString readableFileSize(quint64 bytes);

// Formats date and time for the user's time zone and locale, without seconds. Returns an empty string for an invalid
// date.
QString readableDate(const QDateTime& date);
