#pragma once

#include <document/IPdfObject.h>

#include <optional>
#include <QString>
#include <vector>

// The format of a number and its unit. A measurement can have several formats, as in "5 ft 3 in", where each one
// formats the remainder of the previous one.
class IPdfNumberFormat : public virtual IPdfObject {
public:
    virtual double multiplier() const = 0; // from the previous unit to this one, such as 12 from feet to inches
    virtual QString units() const = 0;
    virtual QString prefix() const = 0;
    virtual QString suffix() const = 0;
    virtual bool isPrefix() const = 0; // whether the unit is written before the number
    virtual NumberFormatType format() const = 0;
    virtual int precision() const = 0; // for decimals: a power of ten, such as 100 for two digits
};

using NumberFormats = std::vector<std::shared_ptr<const IPdfNumberFormat>>;

// The scale and the number formats of a measured shape or a viewport. Lists are empty if the document does not have
// them.
class IPdfMeasure : public virtual IPdfObject {
public:
    virtual NumberFormats distance() const = 0;
    virtual NumberFormats area() const = 0;
    virtual NumberFormats volume() const = 0;
    virtual NumberFormats scaleX() const = 0; // multiplier of the first entry: real-world units per unit of page space
    virtual NumberFormats scaleY() const = 0; // may be empty if `scaleX` applies to both directions
    virtual QString ratioLabel() const = 0; // such as "1in = 2ft"
};
