#pragma once

#include <document/IPdfMeasure.h>
#include <geometry/Length.h>

// The scale for the ticks and labels of a ruler on a page: the calibration of the page or, if it has none, the size on
// paper in a given unit.
class PageCalibration {
public:
    explicit PageCalibration(LengthUnit unit, double resolution = 1);
    // If the document's scale is invalid, the page is measured in points.
    explicit PageCalibration(std::shared_ptr<const IPdfMeasure> measurement);

    double postScriptPointsPerUnit() const { return _postScriptPointsPerUnit; }
    QString getString(Length length) const;
    QString getString(double postScriptPoints) const
    {
        return getString(Length::fromPostScriptPoints(postScriptPoints));
    }

private:
    LengthUnit _unit = LengthUnit::PostScriptPoints;
    double _resolution = 1;
    std::shared_ptr<const IPdfMeasure> _measurement;
    double _postScriptPointsPerUnit = 1;
};
