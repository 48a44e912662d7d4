#pragma once

#include <QDateTime>

// Whether two instants fall into the same day, hour, minute or second of UTC.
bool isSameDay(const QDateTime& date, const QDateTime& other);
bool isSameHour(const QDateTime& date, const QDateTime& other);
bool isSameMinute(const QDateTime& date, const QDateTime& other);
bool isSameSecond(const QDateTime& date, const QDateTime& other);

// Returns the number of days between the calendar dates in UTC.
int daysBetween(const QDateTime& date, const QDateTime& other);
