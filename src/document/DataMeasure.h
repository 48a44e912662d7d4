#pragma once

#include <document/IPdfMeasure.h>
#include <geometry/Length.h>

class DataNumberFormat : public virtual IPdfNumberFormat {
public:
    DataNumberFormat() = default;
    DataNumberFormat(double multiplier, QString units, int precision)
        : _multiplier(multiplier), _units(std::move(units)), _precision(precision)
    {
    }
    static std::shared_ptr<DataNumberFormat> createCopy(const IPdfNumberFormat& format);

    PdfObjectType objectType() const final { return PdfObjectType::NumberFormat; }
    PdfObjectState objectState() const final { return PdfObjectState::New; }
    double multiplier() const final { return _multiplier; }
    QString units() const final { return _units; }
    QString prefix() const final { return _prefix; }
    QString suffix() const final { return _suffix; }
    bool isPrefix() const final { return _isPrefix; }
    NumberFormatType format() const final { return _format; }
    int precision() const final { return _precision; }

    void setMultiplier(double multiplier) { _multiplier = multiplier; }
    void setUnits(QString units) { _units = std::move(units); }
    void setPrefix(QString prefix) { _prefix = std::move(prefix); }
    void setSuffix(QString suffix) { _suffix = std::move(suffix); }
    void setIsPrefix(bool isPrefix) { _isPrefix = isPrefix; }
    void setFormat(NumberFormatType format) { _format = format; }
    void setPrecision(int precision) { _precision = precision; }

private:
    double _multiplier = 1;
    QString _units;
    QString _prefix;
    QString _suffix;
    bool _isPrefix = false;
    NumberFormatType _format = NumberFormatType::Decimal;
    int _precision = 100;
};

class DataMeasure : public virtual IPdfMeasure {
public:
    // Creates a scale at which `fromValue` on paper is `toValue` in reality. `precision` is the number of decimals in
    // labels, `resolution` is `IPdfPage::resolution`.
    static std::shared_ptr<DataMeasure> createNew(double fromValue, LengthUnit fromUnit, double toValue,
        LengthUnit toUnit, quint32 precision, double resolution = 1);
    static std::shared_ptr<DataMeasure> createCopy(const IPdfMeasure& measure);
    // Whether this is the default scale of 1:1 in the units that the user does not prefer: inches if `isMetric` is set,
    // otherwise millimeters. The user did not choose this scale, so it can be replaced.
    static bool isDefaultInOtherUnits(const IPdfMeasure& measure, bool isMetric);

    PdfObjectType objectType() const final { return PdfObjectType::Measure; }
    PdfObjectState objectState() const final { return PdfObjectState::New; }
    NumberFormats distance() const final { return _distance; }
    NumberFormats area() const final { return _area; }
    NumberFormats volume() const final { return _volume; }
    NumberFormats scaleX() const final { return _scaleX; }
    NumberFormats scaleY() const final { return _scaleY; }
    QString ratioLabel() const final { return _ratioLabel; }

    void setDistance(NumberFormats formats) { _distance = std::move(formats); }
    void setArea(NumberFormats formats) { _area = std::move(formats); }
    void setVolume(NumberFormats formats) { _volume = std::move(formats); }
    void setScaleX(NumberFormats formats) { _scaleX = std::move(formats); }
    void setScaleY(NumberFormats formats) { _scaleY = std::move(formats); }
    void setRatioLabel(QString label) { _ratioLabel = std::move(label); }

private:
    NumberFormats _distance;
    NumberFormats _area;
    NumberFormats _volume;
    NumberFormats _scaleX;
    NumberFormats _scaleY;
    QString _ratioLabel;
};
