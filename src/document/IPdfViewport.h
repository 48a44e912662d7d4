#pragma once

#include <document/IPdfMeasure.h>

// An area of a page, usually with a scale for measurements in it.
class IPdfViewport : public virtual IPdfElement {
public:
    virtual QString id() const = 0;
    virtual std::shared_ptr<const IPdfMeasure> measurement() const = 0;
    virtual QString name() const = 0;
};
