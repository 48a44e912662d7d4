#pragma once

#include <document/IPdfMeasure.h>
#include <geometry/Length.h>

// The scale of a page, by which a ruler on it is divided and labelled: what the page was calibrated to, or the plain
// size of the paper in one unit.
class PageCalibration {
public:
    explicit PageCalibration(LengthUnit unit, double resolution = 1);
    // Documents may bring a scale that says nothing: such a page is measured in points.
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
