#pragma once

#include <document/IPdfObject.h>

#include <optional>
#include <QString>
#include <vector>

// One step of a chain of units: how a number is written, and what leads to it from the step before.
class IPdfNumberFormat : public virtual IPdfObject {
public:
    virtual double multiplier() const = 0; // from the unit before to this one
    virtual QString units() const = 0;
    virtual QString prefix() const = 0;
    virtual QString suffix() const = 0;
    virtual bool isPrefix() const = 0; // the unit label goes before the number
    virtual NumberFormatType format() const = 0;
    virtual int precision() const = 0; // for decimals: a power of ten, 100 for two of them
};

using NumberFormats = std::vector<std::shared_ptr<const IPdfNumberFormat>>;

// The calibration of a measuring shape or region. An empty list is one that the document does not have.
class IPdfMeasure : public virtual IPdfObject {
public:
    virtual NumberFormats distance() const = 0;
    virtual NumberFormats area() const = 0;
    virtual NumberFormats volume() const = 0;
    virtual NumberFormats scaleX() const = 0; // the first one's multiplier turns points into world units
    virtual NumberFormats scaleY() const = 0; // empty when the horizontal scale holds for both
    virtual QString ratioLabel() const = 0; // "1in = 2ft"
};
